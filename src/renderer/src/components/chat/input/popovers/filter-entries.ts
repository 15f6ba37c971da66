import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../../shared/types/skills';

/** Available tools whose name, label or description contains the query, case-insensitive. */
export const filterTools = (
  catalog: ToolCatalogEntry[],
  query: string,
  byNameOnly = false,
): ToolCatalogEntry[] =>
  catalog.filter(
    ({ isAvailable, name, label, description }) =>
      isAvailable && matchesQuery(byNameOnly ? [name, label] : [name, label, description], query),
  );

/** Skills whose name or description contains the query. The best match of the name comes first, because Enter chooses it. */
export const filterSkills = (skills: SkillListItem[], query: string, byNameOnly = false): SkillListItem[] =>
  skills
    .filter(({ name, description }) => matchesQuery(byNameOnly ? [name] : [name, description], query))
    .toSorted((a, b) => distanceOf(a.name, query) - distanceOf(b.name, query));

/** 0 for the whole name, then for its beginning, that of a word in it, any part of it, and 4 for a name without the query. */
function distanceOf(name: string, query: string): number {
  const [text, wanted] = [name.toLowerCase(), query.trim().toLowerCase()];
  const isMatch = [
    text === wanted,
    text.startsWith(wanted),
    wordsOf(text).some((word) => word.startsWith(wanted)),
    text.includes(wanted),
    true,
  ];
  return isMatch.indexOf(true);
}

const wordsOf = (text: string): string[] => text.toLowerCase().split(/[\s\p{P}]+/u);

/** Case-insensitive search. A blank query matches everything; any other one is not trimmed. */
export const matchesQuery = (texts: (string | undefined)[], query: string): boolean =>
  !query.trim() || texts.some((text) => text?.toLowerCase().includes(query.toLowerCase()));

/** Fuzzy match, as in the note search: the query's characters occur in this order, case-insensitive. */
export function matchesFuzzily(text: string, query: string): boolean {
  const lower = text.toLowerCase();
  let at = -1;
  return query
    .toLowerCase()
    .split('')
    .every((character) => {
      at = lower.indexOf(character, at + 1);
      return at >= 0;
    });
}

/** Whether somebody may be typing this name: it contains the query, or has words that begin like those of the query. */
export function matchesName(name: string, query: string): boolean {
  const words = wordsOf(name);
  let at = 0;
  const hasWord = (typed: string): boolean => {
    at = 1 + words.findIndex((word, index) => index >= at && word.startsWith(typed));
    return at > 0;
  };
  return matchesQuery([name], query) || query.toLowerCase().split(' ').every(hasWord);
}
