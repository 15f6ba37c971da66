import { type RefObject, useEffect } from 'react';
import { create } from 'zustand';

import { scrollToHeading } from './markdown/scroll-to-heading';

/** Long notes are rendered bit by bit, so the heading may not be there yet. */
const TRY_AGAIN_MS = 50;
const MOST_TRIES = 40;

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
  const notePath = target ? await window.api.resolveNotePath(target) : from;
  if (notePath) {
    if (target) openNote(notePath);
    if (heading) useWantedHeading.setState({ notePath, heading }, true);
    return;
  }
  const file = await window.api.resolveObsidianImagePath(from, target);
  if (file) await window.api.openFile(file);
  else onMissing();
}

/** Scrolls the text of a note to the heading that a link has asked for. */
export function useWantedPlace(text: RefObject<Element | null>, notePath: string | undefined): void {
  const wanted = useWantedHeading((place) => (place?.notePath === notePath ? place : null));
  useEffect(() => {
    if (!wanted) return;
    let tries = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const scroll = () => {
      if (scrollToHeading(text.current, wanted.heading) || ++tries > MOST_TRIES) {
        useWantedHeading.setState(null, true);
      } else timer = setTimeout(scroll, TRY_AGAIN_MS);
    };
    scroll();
    return () => clearTimeout(timer);
  }, [text, wanted]);
}
