import { type RefObject, useEffect } from 'react';
import { create } from 'zustand';

import { foldCase } from '../../../../shared/fold-case';
import { openFile } from '../../lib/open-outside';
import { scrollToHeading } from './markdown/scroll-to-heading';

/** Long notes are rendered in steps, and the heading of a link may come last. Whoever reads on meanwhile stays there. */
const WAIT_MS = 60_000;
const READING_ON = ['wheel', 'pointerdown', 'keydown'];

/** The heading that a link has asked for, until its note is on screen. */
const useWantedHeading = create<{ notePath: string; heading: string } | null>(() => null);

interface LinkPlace {
  /** The note that contains the link. */
  from: string;
  openNote: (path: string) => void;
  onMissing: () => void;
}

/**
 * Opens what a wiki link names: a note, at its heading if there is one, or any other file in the system's program for
 * it.
 */
export function followWikiLink(target: string, heading: string | undefined, place: LinkPlace): void {
  void open(target, heading, place).catch(place.onMissing);
}

async function open(target: string, heading: string | undefined, place: LinkPlace): Promise<void> {
  const { from, openNote, onMissing } = place;
  const link = heading ? `${target}#${heading}` : target;
  const notePath = target ? ((await window.api.resolveNotePath(link)) ?? (await findMoved(target))) : from;
  if (notePath) {
    if (target) openNote(notePath);
    const isNamed = target && keyOf(notePath).endsWith(keyOf(`${link}.md`)); // "C# notes" names no heading
    if (heading && !isNamed) useWantedHeading.setState({ notePath, heading }, true);
    return;
  }
  const file = await window.api.resolveObsidianImagePath(from, link);
  if (file) await openFile(file);
  else onMissing();
}

/** The note that lay at the path in a link when the link was written. */
const findMoved = (target: string): Promise<string | null> =>
  window.internal.findMovedNote(target.replace(/(\.md)?$/i, '.md')).catch(() => null);

const keyOf = (path: string): string => foldCase(path).replaceAll('\\', '/');

/** Scrolls the text of a note to the heading that a link has asked for. */
export function useWantedPlace(text: RefObject<Element | null>, notePath: string | undefined): void {
  const wanted = useWantedHeading((place) => (place?.notePath === notePath ? place : null));
  useEffect(() => {
    if (!wanted || !text.current) return;
    const forget = () => useWantedHeading.getState() === wanted && useWantedHeading.setState(null, true);
    const scroll = () => scrollToHeading(text.current, wanted.heading) && forget();
    const growing = new MutationObserver(scroll);
    growing.observe(text.current, { childList: true, subtree: true });
    scroll();
    const timer = setTimeout(forget, WAIT_MS);
    READING_ON.forEach((name) => window.addEventListener(name, forget));
    return () => {
      clearTimeout(timer);
      READING_ON.forEach((name) => window.removeEventListener(name, forget));
      growing.disconnect();
      forget();
    };
  }, [text, wanted]);
}
