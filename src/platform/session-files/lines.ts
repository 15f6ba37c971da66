import { parseRecord } from '../../shared/values';

const LINE_FEED = 10;

/** Byte offsets (start and end) of every line that is not empty. */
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
 * Parses the JSON record on a line; undefined when it is invalid. A power cut can leave zero bytes where a disk block
 * was never written; they are skipped, so that the rest of the line can still be read.
 */
export const parseLine = (text: string): Record<string, unknown> | undefined =>
  parseRecord(text) ?? (text.includes('\0') ? parseRecord(text.replaceAll('\0', '')) : undefined);

const MESSAGE_START = /^\{"type":"message",[^{}]*"message":\{"role":"(\w+)"/;
const CLOSING_BRACE = 125;

/**
 * Reads the role of a message from the start of its line without parsing the JSON, which makes listing sessions fast.
 * Undefined when the role cannot be determined this way: such a line has to be parsed.
 */
export function roleAtGlance(bytes: Buffer, start: number, end: number): string | undefined {
  if (bytes[end - 1] !== CLOSING_BRACE) return undefined;
  return MESSAGE_START.exec(bytes.toString('latin1', start, Math.min(end, start + 250)))?.[1];
}
