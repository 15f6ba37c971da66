import { parseRecord } from '../../shared/values';

const LINE_FEED = 10;

/** Start and end of every line that holds anything. */
export function* lineRanges(bytes: Buffer): Generator<[start: number, end: number]> {
  let start = 0;
  while (start < bytes.length) {
    const feed = bytes.indexOf(LINE_FEED, start);
    const end = feed < 0 ? bytes.length : feed;
    if (end > start) yield [start, end];
    start = end + 1;
  }
}

/**
 * The record on a line, or undefined when it is none. A power cut can leave a run of zero bytes where a block was
 * never written; whatever of the line stands beside them still counts.
 */
export const parseLine = (text: string): Record<string, unknown> | undefined =>
  parseRecord(text) ?? (text.includes('\0') ? parseRecord(text.replaceAll('\0', '')) : undefined);

const MESSAGE_START = /^\{"type":"message",[^{}]*"message":\{"role":"(\w+)"/;
const CLOSING_BRACE = 125;

/**
 * The role of a message, told by how its line begins and that it ends: most of a session's text need not be parsed to
 * sum the session up. Undefined says nothing: such a line has to be read.
 */
export function roleAtGlance(bytes: Buffer, start: number, end: number): string | undefined {
  if (bytes[end - 1] !== CLOSING_BRACE) return undefined;
  return MESSAGE_START.exec(bytes.toString('latin1', start, Math.min(end, start + 250)))?.[1];
}
