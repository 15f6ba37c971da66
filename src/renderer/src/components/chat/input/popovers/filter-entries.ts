import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../../shared/types/skills';

/** Available tools whose name, label or description contains the query, case-insensitive. */
export const filterTools = (catalog: ToolCatalogEntry[], query: string): ToolCatalogEntry[] =>
  catalog.filter(
    ({ isAvailable, name, label, description }) =>
      isAvailable && matchesQuery([name, label, description], query),
  );

/** Skills whose name or description contains the query. The best match of the name comes first, because Enter chooses it. */
export const filterSkills = (skills: SkillListItem[], query: string): SkillListItem[] =>
  skills
    .filter(({ name, description }) => matchesQuery([name, description], query))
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
