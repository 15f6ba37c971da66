import { startOf } from './cut-text';

/** File systems take 255 bytes; the rest is for ".md" and a number. */
const MAX_BYTES = 240;

/** Sanitizes a title into a file name that is valid on every system. A leading dot goes: it would hide the note. */
export const noteNameFor = (title: string): string =>
  title
    .replace(/[<>:"/\\|?*]/g, '-')
    .replace(/\p{Cc}/gu, '')
    .replace(/^[\s.]+/, '') || 'Untitled';

/** The same without an ending, and cut to what file systems take: a Chinese character has three bytes. */
export function noteStemFor(title: string): string {
  let name = startOf(noteNameFor(title), MAX_BYTES);
  while (new TextEncoder().encode(name).length > MAX_BYTES) name = startOf(name, name.length - 1);
  return name;
}
