import { isAscii, isUtf8, transcode } from 'node:buffer';

/** A file with a NUL in its first bytes is no text. */
export const BINARY_CHECK_BYTES = 8000;
export const MAX_UTF_16_BYTES = 20_000_000;

/** Texts of Windows programs, by the mark at their beginning (BOM). */
const UTF_16 = [
  { mark: Buffer.from([0xff, 0xfe]), encoding: 'utf-16le' },
  { mark: Buffer.from([0xfe, 0xff]), encoding: 'utf-16be' },
];
export const utf16Of = (beginning: Buffer): string | undefined =>
  UTF_16.find(({ mark }) => beginning.subarray(0, mark.length).equals(mark))?.encoding;

export const isText = (beginning: Buffer): boolean =>
  !beginning.subarray(0, BINARY_CHECK_BYTES).includes(0) && beginning.toString('latin1', 0, 5) !== '%PDF-';

/** Whether most of the letters beyond ASCII cannot be read, and not only a damaged one. */
export function isOtherEncoding(text: string): boolean {
  const unreadable = text.split('\uFFFD').length - 1;
  return unreadable > 0 && unreadable * 2 > (text.match(/[^\0-\x7f]/g)?.length ?? 0);
}

/** Tells enough about a text, of which a search may read a gigabyte. */
const SAMPLE_LENGTH = 10_000;

/** Reads UTF-8, and what older programs save in China and in Europe, such as the tables of banks. */
export function decodeAny(bytes: Buffer): string {
  if (isAscii(bytes)) return bytes.toString('latin1');
  // Takes a fifth of the time of `toString('utf8')` for Chinese.
  if (isUtf8(bytes)) return transcode(bytes, 'utf8', 'utf16le').toString('utf16le');
  const text = bytes.toString('utf8');
  const unreadable = Math.max(text.indexOf('\uFFFD') - SAMPLE_LENGTH / 2, 0);
  if (!isOtherEncoding(text.slice(unreadable, unreadable + SAMPLE_LENGTH))) return text;
  const decoder = new TextDecoder(isChinese(bytes) ? 'gb18030' : 'windows-1252');
  return decoder.decode(bytes, { stream: true }); // otherwise Node.js 20 loses "€" and typographic quotes
}

/** Chinese characters have two bytes each, while letters such as "ü" have one and mostly stand alone. */
function isChinese(bytes: Buffer): boolean {
  const start = bytes.findIndex((byte) => byte >= 0x80);
  const sample = bytes.toString('latin1', start, start + SAMPLE_LENGTH);
  const runs = sample.match(/[\x80-\xff]+/g) ?? [];
  return runs.filter((run) => run.length > 1).length * 2 > runs.length;
}
