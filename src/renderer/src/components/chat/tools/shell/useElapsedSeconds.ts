/*
 * Counts the seconds since a start time by adding a stopwatch to the age read at the outset.
 */
import { useEffect, useState } from 'react';

import { ageOf, startStopwatch } from '../../../../../../shared/stopwatch';

/**
 * A start that lies in the future counts as 0 rather than as a negative age.
 */
const msSince = (startedAt: number) => Math.max(0, ageOf(startedAt));
const inSeconds = (ms: number) => Math.floor(ms / 1000);

/** Whole seconds since `startedAt`, in epoch milliseconds. Without it the counter stands still. */
export function useElapsedSeconds(startedAt: number | undefined): number {
  const [seconds, setSeconds] = useState(() => (startedAt === undefined ? 0 : inSeconds(msSince(startedAt))));
  useEffect(() => {
    if (startedAt === undefined) return;
    // The age is read once per start time; afterwards the stopwatch measures, so late interval
    // ticks do not add up to an error.
    const before = msSince(startedAt);
    const elapsed = startStopwatch();
    const count = () => setSeconds(inSeconds(before + elapsed()));
    // Without this first call a changed start time would show the old count for a second.
    count();
    const timer = setInterval(count, 1000);
    return () => clearInterval(timer);
  }, [startedAt]);
  return seconds;
}
