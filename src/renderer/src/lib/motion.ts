import { type RefObject, useEffect } from 'react';

export type Anime = typeof import('animejs');

export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** The animation library is fetched when the first thing moves, not when the window opens. */
export const loadAnime = (): Promise<Anime> => import('animejs');

/**
 * Plays animations on what lies inside `root`, and again whenever `play` is another function: wrap it in `useCallback`.
 * Selectors find only elements in there; leaving stops everything and gives back the styles. Nothing plays for a person
 * who asked for reduced motion.
 */
export function useMotion(root: RefObject<HTMLElement | null>, play: (anime: Anime) => void): void {
  useEffect(() => {
    if (prefersReducedMotion()) return;
    let stop: (() => void) | undefined;
    let left = false;
    void loadAnime().then((anime) => {
      if (left || !root.current) return;
      const scope = anime.createScope({ root: root.current }).add(() => play(anime));
      stop = () => scope.revert();
    });
    return () => {
      left = true;
      stop?.();
    };
  }, [root, play]);
}
