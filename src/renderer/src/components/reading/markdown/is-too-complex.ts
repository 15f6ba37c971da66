const SIGNS = /[[\]*_~<>`!&\\^]/g;
const MIN_SIGNS = 1000;
const MAX_LENGTH = 100_000;
const MAX_LINES = 5000;
/** An image that is written out in the text: `![a](data:image/png;base64,…)`, or the target of a reference. */
const IMAGE_DATA = /(?<=\](?:\(|: )<?)data:image\/[\w.+-]+;base64,[\w+/=]+/g;
/** A line that is nested in a hundred lists and quotes, by their markers or by its indentation. */
const DEEP = /^(?:(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){100}|[ \t]{200,}(?:[-*+]|\d{1,9}[.)])[ \t])/m;
/** The line below the head of a table, also in a quote or a list. */
const BELOW_HEAD = /^[ \t>|:-]+$/gm;

/**
 * Protects the window from slow parsing and drawing: true for a block that consists of Markdown syntax rather than words,
 * is nested without end, is longer than any paragraph, or would grow when it is drawn. The parser or the layout may need
 * minutes for it, so it is shown as plain text.
 */
export function isTooComplex(block: string): boolean {
  const text = block.replace(IMAGE_DATA, ''); // long, but parsed at once
  if (text.length > MAX_LENGTH || text.split('\n', MAX_LINES + 1).length > MAX_LINES) return true;
  if (DEEP.test(text) || countCells(text) > text.length) return true;
  const signs = text.match(SIGNS)?.length ?? 0;
  // For each "]" without a "[" the parser goes back to the start of the block.
  const unopened = text.split(']').length - text.split('[').length;
  return (signs > MIN_SIGNS && signs * 4 > text.length) || unopened > MIN_SIGNS;
}

/**
 * The most cells that a table in this block can have. Markdown fills up short rows, so that a small text could become
 * millions of cells; written out, each cell has at least one sign.
 */
export function countCells(text: string): number {
  const columns = text.match(BELOW_HEAD)?.map((line) => line.split(/-:?[ \t]*\|/).length) ?? [];
  return Math.max(0, ...columns) * text.split('\n').length;
}
