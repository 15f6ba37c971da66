/** The start of a line, with the marks of the quotes and the list that it belongs to. */
const LINE_START = String.raw`(?<![^\n])[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)?`;
const FENCED = String.raw`${LINE_START}(?<fence>\x60{3,}|~{3,}(?!~))[^\x60\n]*\n[^]*?(?:(?<![^\n])[ \t>]*\k<fence>[\x60~]*[ \t\r]*(?![^\n])|(?![^]))`;
/** Ends with its paragraph when it is not closed. */
const INLINE = String.raw`(?<!\x60)(?<ticks>\x60{1,9})(?!\x60)(?:[^\n]|\n(?![ \t\r]*\n))*?(?<!\x60)\k<ticks>(?!\x60)`;
/**
 * Begins behind a blank line. Below a list, or below indented lines, it is text that belongs to an item. The first line
 * must hold a word: from each line of a long blank part the lookbehind would read that part again.
 */
const INDENTED = String.raw`(?<![^\n])(?=(?: {4}|\t)[ \t\r]*[^ \t\r\n])(?<=(?:(?<![^\n])(?![ \t]|[-*+][ \t]|\d{1,9}[.)][ \t])[^\n]+\n(?:[ \t\r]*\n)+|(?<![^])))(?:(?: {4}|\t)[^\n]*(?:\n|(?![^]))|[ \t\r]*\n)+`;

/**
 * Regex source for inline, fenced and indented code, to skip it: Markdown syntax has no meaning there. Has two capture
 * groups.
 */
export const CODE = `${FENCED}|${INLINE}|${INDENTED}`;

const FENCE = /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)?(`{3,}|~{3,})(.*)$/;

/** Returns a function that takes a text line by line and tells whether the line belongs to fenced code. */
export function findFencedLines(): (line: string) => boolean {
  let open: string | undefined;
  return (line) => {
    const [, fence = '', rest = ''] = (/```|~~~/.test(line) && FENCE.exec(line)) || [];
    if (open === undefined) {
      if (fence && !rest.includes('`')) open = fence;
      return open !== undefined;
    }
    if (fence.startsWith(open) && !rest.trim()) open = undefined;
    return true;
  };
}
