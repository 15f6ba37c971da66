import { formatElapsed as formatSeconds } from '../../tools/shell/bash-output';
import { useElapsedSeconds } from '../../tools/shell/useElapsedSeconds';

/** "59s", then "1:01"; there are no hours. */
export function formatElapsed(startTime: number, endTime: number): string {
  return formatSeconds(Math.max(0, Math.floor((endTime - startTime) / 1000)));
}

/** Updates every second until there is an end time. */
export function useElapsedTime(startTime: number, endTime?: number): string {
  const seconds = useElapsedSeconds(endTime === undefined ? startTime : undefined);
  return endTime === undefined ? formatSeconds(seconds) : formatElapsed(startTime, endTime);
}
