import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../../shared/types/skills';

/** The tools that the next run can use and that the query, in any case, names or describes. */
export const filterTools = (catalog: ToolCatalogEntry[], query: string): ToolCatalogEntry[] =>
  catalog.filter(
    ({ isAvailable, name, label, description }) => isAvailable && holds([name, label, description], query),
  );

export const filterSkills = (skills: SkillListItem[], query: string): SkillListItem[] =>
  skills.filter(({ name, description }) => holds([name, description], query));

/** A query of nothing but blanks is held by everything; any other one counts as it was typed. */
export const holds = (texts: (string | undefined)[], query: string): boolean =>
  !query.trim() || texts.some((text) => text?.toLowerCase().includes(query.toLowerCase()));

/** The way notes are searched for: each character of the query occurs, one after the other, in any case. */
export function holdsInOrder(text: string, query: string): boolean {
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
