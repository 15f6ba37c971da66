import { useSyncExternalStore } from 'react';

import { toStylePixels } from '../lib/style-pixels';

/** The body fills the window, and its observer is also called when the zoom changes. */
function subscribe(listener: () => void): () => void {
  const observer = new ResizeObserver(listener);
  observer.observe(document.body);
  return () => observer.disconnect();
}

/** Whether the window has this width at its current zoom, for what a style sheet cannot decide alone. */
export const useIsWindowWide = (width: number): boolean =>
  useSyncExternalStore(subscribe, () => toStylePixels(innerWidth) >= width);
