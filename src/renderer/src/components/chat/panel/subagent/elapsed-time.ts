import { useEffect, useState } from 'react';

import { formatElapsed as formatSeconds } from '../../tools/shell/bash-output';

/** "59s", then "1:01"; there are no hours. */
export function formatElapsed(startTime: number, now = Date.now()): string {
  return formatSeconds(Math.max(0, Math.floor((now - startTime) / 1000)));
}

/** Updates every second until there is an end time. */
export function useElapsedTime(startTime: number, endTime?: number): string {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (endTime !== undefined) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [startTime, endTime]);
  return formatElapsed(startTime, endTime ?? Math.max(now, startTime));
}
