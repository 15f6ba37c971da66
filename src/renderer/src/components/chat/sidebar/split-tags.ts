/** Splits a line of tags at commas, also at full-width ones. */
export const splitTags = (line: string): string[] =>
  line
    .split(/[,，]/)
    .map((tag) => tag.trim())
    .filter(Boolean);
