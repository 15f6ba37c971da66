import { parseFrontmatter } from './frontmatter';

/** Splits the text of a property: "a, b" and "#a #b" are two tags each. */
export const splitTags = (text: string): string[] =>
  text
    .split(/,|\s(?=#)/)
    .map((tag) => tag.trim())
    .filter((tag) => tag !== '');

/** The tags of a property. An item of a list is always one tag. */
export const tagsOf = (value: string | string[] = ''): string[] =>
  typeof value === 'string' ? splitTags(value) : value.filter((tag) => tag !== '');

export const readTags = (raw: string): string[] => tagsOf(parseFrontmatter(raw).frontmatter.tags);
