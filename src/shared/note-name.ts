import { startOf } from './cut-text';

/** File systems take 255 bytes; the rest is for ".md" and a number. */
const MAX_BYTES = 240;

/** Sanitizes a title into a file name that is valid on every system. A leading dot goes: it would hide the note. */
export const noteNameFor = (title: string): string =>
  cutToBytes(
    title
      .replace(/[<>:"/\\|?*]/g, '-')
      .replace(/\p{Cc}/gu, '')
      .replace(/^[\s.]+/, ''),
  ) || 'Untitled';

function cutToBytes(name: string): string {
  let kept = startOf(name, MAX_BYTES);
  while (new TextEncoder().encode(kept).length > MAX_BYTES) kept = startOf(kept, kept.length - 1);
  return kept;
}
