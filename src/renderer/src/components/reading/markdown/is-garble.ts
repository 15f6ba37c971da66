const SIGNS = /[[\]*_~<>`!&\\^]/g;
const MIN_SIGNS = 1000;
const MAX_LENGTH = 100_000;
const MAX_LINES = 5000;
/** A line that stands in a hundred lists and quotes, by their marks or by the room that they take. */
const DEEP = /^(?:(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){100}|[ \t]{200,}(?:[-*+]|\d{1,9}[.)])[ \t])/m;

/**
 * Whether a block is not written to be read: made of Markdown's signs rather than of words, nested without end, or
 * longer than any paragraph. The parser or the page may need minutes for it, so it is shown as it stands.
 */
export function isGarble(text: string): boolean {
  if (text.length < MIN_SIGNS) return DEEP.test(text);
  if (text.length > MAX_LENGTH || text.split('\n', MAX_LINES + 1).length > MAX_LINES) return true;
  const signs = text.match(SIGNS)?.length ?? 0;
  return (signs > MIN_SIGNS && signs * 4 > text.length) || DEEP.test(text);
}
