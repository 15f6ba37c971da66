const ESCAPED = String.raw`\\([!-/:-@[-\x60{-~])`;
const SIGNS = String.raw`~~|(?<![\p{L}\d])[*_]+(?=\S)|(?<=\S)[*_]+(?![\p{L}\d])|\*{2,}`;
const ESCAPED_OR_SIGNS = new RegExp(`${ESCAPED}|${SIGNS}`, 'gu');

/** Markdown without the signs of emphasis. "60*40 cm", "5~10 min" and "snake_case" keep theirs, and "60\*40" only those. */
export const withoutEmphasis = (markdown: string): string => markdown.replace(ESCAPED_OR_SIGNS, '$1');
