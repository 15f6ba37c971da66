import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

import { startOf } from '../../../../../shared/cut-text';

const FRAME_MS = 16;
/** Target duration of one render, and the pause after it as a multiple of the render time, so that input goes first. */
const TARGET_RENDER_MS = 8;
const PAUSE_FACTOR = 2;
/** Characters that one render adds. The first value is a guess, which then adapts to the measured render time. */
const FIRST_STEP = 200;
const MIN_STEP = 40;
/** Limits the lag: text that has arrived is on screen after about this many renders, however slow they are. */
const MAX_STEPS_BEHIND = 12;

/**
 * Throttles the rendering of a streaming text, which arrives in more pieces than anybody can see, and sometimes in
 * pieces too large for one frame. Returns the text in even steps, at most one per frame.
 */
export function useThrottledText(text: string, isGrowing: boolean): string {
  const [shown, setShown] = useState(text);
  const latest = useRef(text);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pace = useRef({ shownLength: text.length, step: FIRST_STEP, pauseMs: FRAME_MS });

  useEffect(() => {
    latest.current = text;
    if (!isGrowing) return;
    const renderMore = () => {
      const { shownLength, step } = pace.current;
      const waiting = latest.current.length - shownLength;
      const next = startOf(
        latest.current,
        shownLength + Math.max(step, Math.ceil(waiting / MAX_STEPS_BEHIND)),
      );
      const startedAt = performance.now();
      flushSync(() => setShown(next)); // synchronously, to measure the render time
      const tookMs = performance.now() - startedAt;
      const pacing = Math.min(2, Math.max(0.5, TARGET_RENDER_MS / tookMs)); // one slow render may be an outlier
      pace.current = {
        shownLength: next.length,
        step: Math.max(MIN_STEP, Math.round(step * pacing)),
        pauseMs: Math.max(FRAME_MS, PAUSE_FACTOR * tookMs),
      };
      const isBehind = next.length < latest.current.length;
      timer.current = isBehind ? setTimeout(renderMore, pace.current.pauseMs) : undefined;
    };
    timer.current ??= setTimeout(renderMore, pace.current.pauseMs);
  }, [text, isGrowing]);
  useEffect(() => () => clearTimeout(timer.current), []);
  return isGrowing ? shown : text;
}
