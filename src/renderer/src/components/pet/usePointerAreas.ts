import { type RefObject, useEffect, useRef } from 'react';

import type { PointerArea } from '../../../../shared/wire';

/** The outline of the creature in its film, as left, top, width and height. */
const CREATURE = [
  [48, 14, 38, 22],
  [28, 36, 74, 20],
  [14, 56, 106, 48],
  [22, 104, 86, 24],
] as const;
const FILM_SIZE = 132;
/** The shadow of the bubble, and its arrow. */
const BUBBLE_MARGIN = 5;

/** Only creature, bubble and buttons take the pointer; clicks beside them go to the window below. */
export function usePointerAreas(page: RefObject<HTMLElement | null>): void {
  const told = useRef('');
  const tell = () => {
    const areas = page.current ? findPointerAreas(page.current) : [];
    if (areas.length === 0 || told.current === JSON.stringify(areas)) return;
    told.current = JSON.stringify(areas);
    window.internal.setPointerAreas(areas).catch(() => {}); // the window takes all clicks, as a plain one does
  };
  useEffect(() => {
    tell();
    const ends = ['transitionend', 'animationend'] as const;
    for (const end of ends) window.addEventListener(end, tell);
    return () => ends.forEach((end) => window.removeEventListener(end, tell));
  });
}

function findPointerAreas(page: HTMLElement): PointerArea[] {
  const boxOf = (selector: string) => page.querySelector(selector)?.getBoundingClientRect();
  const [film, controls, bubble] = ['.pet-film', '.pet-controls', '.pet-bubble'].map(boxOf);
  const areas: PointerArea[] = [];
  const add = (x: number, y: number, width: number, height: number) => {
    const [left, top] = [Math.max(0, Math.floor(x)), Math.max(0, Math.floor(y))];
    const area = { x: left, y: top, width: Math.ceil(x + width) - left, height: Math.ceil(y + height) - top };
    areas.push(scaled(area, window.devicePixelRatio));
  };
  if (film) {
    const scale = film.width / FILM_SIZE;
    for (const [x, y, width, height] of CREATURE) {
      add(film.x + x * scale, film.y + y * scale, width * scale, height * scale);
    }
  }
  if (controls) add(controls.x, controls.y, controls.width, controls.height);
  if (bubble) {
    const [x, y] = [bubble.x - BUBBLE_MARGIN, bubble.y - BUBBLE_MARGIN];
    add(x, y, bubble.width + 2 * BUBBLE_MARGIN, bubble.height + 2 * BUBBLE_MARGIN);
  }
  return areas;
}

const scaled = ({ x, y, width, height }: PointerArea, factor: number): PointerArea => ({
  x: Math.round(x * factor),
  y: Math.round(y * factor),
  width: Math.round(width * factor),
  height: Math.round(height * factor),
});
