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

export const filterSkills = (skills: SkillListItem[], query: string, byNameOnly = false): SkillListItem[] =>
  skills.filter(({ name, description }) => matchesQuery(byNameOnly ? [name] : [name, description], query));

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
  const words = name.toLowerCase().split(/[\s\p{P}]+/u);
  let at = 0;
  const hasWord = (typed: string): boolean => {
    at = 1 + words.findIndex((word, index) => index >= at && word.startsWith(typed));
    return at > 0;
  };
  return matchesQuery([name], query) || query.toLowerCase().split(' ').every(hasWord);
}
