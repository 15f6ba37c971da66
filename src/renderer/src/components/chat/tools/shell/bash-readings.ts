import { parseRecord } from '../../../../lib/read-result';

const LONGEST_SECONDS = 600;

/** The seconds after which the tool stops the command. */
export function parseBashTimeout(args: string): number {
  const timeout = Number(parseRecord(args)?.timeout) || LONGEST_SECONDS;
  return Math.min(Math.max(timeout, 1), LONGEST_SECONDS);
}

export function formatElapsed(seconds: number): string {
  if (seconds < 60) return `${seconds}s`;
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

const MAX_DISPLAY_LINES = 30;

/** The newest lines, and how many came before them. A line feed at the end begins one more. */
export function lastLines(output: string): { text: string; hidden: number } {
  const lines = output.split('\n');
  const hidden = Math.max(0, lines.length - MAX_DISPLAY_LINES);
  return { text: lines.slice(hidden).join('\n'), hidden };
}
