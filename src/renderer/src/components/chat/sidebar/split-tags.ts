/** The tags of one line, parted by commas of either width. */
export const splitTags = (line: string): string[] =>
  line
    .split(/[,，]/)
    .map((tag) => tag.trim())
    .filter(Boolean);
