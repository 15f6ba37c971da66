import { CODE } from '../../../../../shared/code-in-text';

const LINES = String.raw`(?:[^$\n]|\n(?![ \t>]*\n)){1,3000}?`;
/** "$$…$$" or "\[…\]" on lines of its own. Brackets are also escaped in ordinary text, but without blanks in them. */
const DISPLAYED = String.raw`(?<![^\n])(?<margin>[ \t>]*)(?:\$\$(?<dollars>${LINES})\$\$|\\\[(?<brackets>\s${LINES}\s)\\\])[ \t]*(?![^\n])`;
/** "$…$", "$$…$$" or "\(…\)" in a line. "$5 and $6" are prices, and web addresses have escaped brackets, too. */
const IN_LINE = String.raw`(?<inline>(?<![\\$\w/?&=])\$\$?(?=[^\s$])[^$\n]{0,999}(?<![\s\\])\$\$?(?![\w$])|(?<![!-')-~])\\\((?:(?!\\\)).){1,999}\\\))`;
const FORMULA_OR_CODE = new RegExp(`${CODE}|${DISPLAYED}|${IN_LINE}`, 'g');
/** What Markdown would take for its own. The line in "\|" divides the cells of a table. */
const MARKUP = /\\(?!\|)|[*_~[\]<&]/g;

/** Keeps formulas (LaTeX) as they are written: those on lines of their own as code, all others as plain text. */
export function keepFormulas(text: string): string {
  if (!/\$|\\[[(]/.test(text)) return text;
  return text.replace(FORMULA_OR_CODE, (found: string, ...rest: unknown[]) => {
    const { margin = '', dollars, brackets, inline } = rest.at(-1) as Record<string, string | undefined>;
    if (inline) return inline.replace(MARKUP, String.raw`\$&`);
    const formula = (dollars ?? brackets)?.replace(/\n[ \t>]*$/, '').trimEnd();
    if (!formula) return found;
    const lines = formula.replace(/^[ \t]*\n?/, (start) => (start.endsWith('\n') ? '' : margin));
    return `${margin}\`\`\`latex\n${lines}\n${margin}\`\`\``;
  });
}
