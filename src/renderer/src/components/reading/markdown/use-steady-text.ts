import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

import { startOf } from '../../../../../shared/cut-text';

const FRAME_MS = 16;
/** What drawing is to take at a time, and how long the window rests then in terms of what it took: the person goes first. */
const DRAWING_MS = 8;
const REST_FACTOR = 2;
/** Letters that are drawn at a time; the first figure is a guess, and the drawing itself teaches the others. */
const FIRST_STEP = 200;
const SMALLEST_STEP = 40;
/** Whatever has arrived is on screen after about so many steps more, however long it takes to draw. */
const STEPS_BEHIND = 12;

/**
 * A text that grows arrives in more pieces than anybody can see, and now and then in larger ones than a frame has time
 * for. This hands it on in even steps, at most one for each frame.
 */
export function useSteadyText(text: string, isGrowing: boolean): string {
  const [shown, setShown] = useState(text);
  const latest = useRef(text);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pace = useRef({ shownLength: text.length, step: FIRST_STEP, restMs: FRAME_MS });

  useEffect(() => {
    latest.current = text;
    if (!isGrowing) return;
    const drawMore = () => {
      const { shownLength, step } = pace.current;
      const waiting = latest.current.length - shownLength;
      const next = startOf(latest.current, shownLength + Math.max(step, Math.ceil(waiting / STEPS_BEHIND)));
      const startedAt = performance.now();
      flushSync(() => setShown(next)); // at once, so that only the drawing is measured
      const tookMs = performance.now() - startedAt;
      const pacing = Math.min(2, Math.max(0.5, DRAWING_MS / tookMs)); // one slow drawing may be chance
      pace.current = {
        shownLength: next.length,
        step: Math.max(SMALLEST_STEP, Math.round(step * pacing)),
        restMs: Math.max(FRAME_MS, REST_FACTOR * tookMs),
      };
      const isBehind = next.length < latest.current.length;
      timer.current = isBehind ? setTimeout(drawMore, pace.current.restMs) : undefined;
    };
    timer.current ??= setTimeout(drawMore, pace.current.restMs);
  }, [text, isGrowing]);
  useEffect(() => () => clearTimeout(timer.current), []);
  return isGrowing ? shown : text;
}
