import { useSyncExternalStore } from 'react';

import { ageOf } from '../../../shared/stopwatch';

const MINUTE_MS = 60_000;
const readers = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;
let now = 0;

/** The same for a minute, because React reads it again and again. */
function readNow(): number {
  if (Math.abs(ageOf(now)) >= MINUTE_MS) now = Date.now();
  return now;
}

/** Without the focus the window rests, and catches up when the person returns. */
function tellTime(): void {
  now = Date.now();
  clearTimeout(timer);
  if (document.hasFocus()) timer = setTimeout(tellTime, MINUTE_MS);
  for (const reader of readers) reader();
}

function subscribe(reader: () => void): () => void {
  readers.add(reader);
  if (readers.size === 1) {
    window.addEventListener('focus', tellTime);
    timer = setTimeout(tellTime, MINUTE_MS - ageOf(now));
  }
  return () => {
    readers.delete(reader);
    if (readers.size > 0) return;
    window.removeEventListener('focus', tellTime);
    clearTimeout(timer);
  };
}

/**
 * The time, for an age like "5m ago": renders the component again every minute, so that the text stays true. One timer
 * serves all components.
 */
export const useNow = (): number => useSyncExternalStore(subscribe, readNow);
