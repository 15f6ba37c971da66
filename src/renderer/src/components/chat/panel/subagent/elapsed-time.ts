import { useEffect, useState } from 'react';

/** "59s", then "1:01"; there are no hours. */
export function formatElapsed(startTime: number, now = Date.now()): string {
  const seconds = Math.max(0, Math.floor((now - startTime) / 1000));
  return seconds < 60
    ? `${seconds}s`
    : `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

/** Without an end the time goes on, second by second. */
export function useElapsedTime(startTime: number, endTime?: number): string {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (endTime !== undefined) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [startTime, endTime]);
  return formatElapsed(startTime, endTime ?? Math.max(now, startTime));
}
