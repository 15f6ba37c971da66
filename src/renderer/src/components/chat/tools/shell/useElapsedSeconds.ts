import { useEffect, useState } from 'react';

/** Whole seconds since `startedAt`, in epoch milliseconds. Without it the counter stands still. */
export function useElapsedSeconds(startedAt: number | undefined): number {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (startedAt === undefined) return;
    const count = () => setSeconds(Math.max(0, Math.floor((Date.now() - startedAt) / 1000)));
    count();
    const timer = setInterval(count, 1000);
    return () => clearInterval(timer);
  }, [startedAt]);
  return seconds;
}
