import { parseRecord } from '../../../../lib/read-result';

const MAX_TIMEOUT_SECONDS = 600;

/** Timeout of the command in seconds. */
export function parseBashTimeout(args: string): number {
  const timeout = Number(parseRecord(args)?.timeout) || MAX_TIMEOUT_SECONDS;
  return Math.min(Math.max(timeout, 1), MAX_TIMEOUT_SECONDS);
}

export function formatElapsed(seconds: number): string {
  if (seconds < 60) return `${seconds}s`;
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

const MAX_DISPLAY_LINES = 30;

/** The last lines of the output and the number of hidden ones. A line feed at the end counts as one more line. */
export function lastLines(output: string): { text: string; hidden: number } {
  const lines = output.split('\n');
  const hidden = Math.max(0, lines.length - MAX_DISPLAY_LINES);
  return { text: lines.slice(hidden).join('\n'), hidden };
}
