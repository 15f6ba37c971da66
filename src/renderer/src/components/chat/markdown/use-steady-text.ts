import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

const FRAME_MS = 16;
/** How long the window rests after drawing, in terms of what the drawing took. */
const REST_FACTOR = 3;
/** And no longer than this: the more text comes together meanwhile, the longer the next drawing takes. */
const MAX_REST_MS = 200;

/**
 * A text that grows arrives in more pieces than anybody can see. This hands it on at most once for each frame, and less
 * often when it takes long to draw, so that the window always has time for the person.
 */
export function useSteadyText(text: string, isGrowing: boolean): string {
  const [shown, setShown] = useState(text);
  const latest = useRef(text);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const restMs = useRef(FRAME_MS);

  useEffect(() => {
    latest.current = text;
    if (!isGrowing) return;
    timer.current ??= setTimeout(() => {
      timer.current = undefined;
      const startedAt = performance.now();
      flushSync(() => setShown(latest.current)); // at once, so that only the drawing is measured
      const tookMs = performance.now() - startedAt;
      restMs.current = Math.min(MAX_REST_MS, Math.max(FRAME_MS, REST_FACTOR * tookMs));
    }, restMs.current);
  }, [text, isGrowing]);
  useEffect(() => () => clearTimeout(timer.current), []);
  return isGrowing ? shown : text;
}
