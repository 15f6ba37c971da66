/**
 * Regex source for inline and fenced code, to skip it: Markdown syntax has no meaning there. Has two capture groups.
 */
export const CODE = String.raw`(\x60{3,})[^]*?(?:\1|$)|(\x60{1,2})(?!\x60)[^]*?\2`;
