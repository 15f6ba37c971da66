const SIGNS = /[[\]*_~<>`!&\\^]/g;
const MIN_SIGNS = 1000;

/**
 * Whether a block is made of Markdown's signs rather than of words. The parser may need minutes for thousands of opened
 * brackets or nested quotes, and nobody writes them to be read: such a block is shown as it stands.
 */
export function isGarble(text: string): boolean {
  if (text.length < MIN_SIGNS) return false;
  const signs = text.match(SIGNS)?.length ?? 0;
  return signs > MIN_SIGNS && signs * 4 > text.length;
}
