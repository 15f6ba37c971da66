/*
 * Narrows the skill list to what the filter allows and sorts a list into groups by category. Both
 * functions return new arrays and leave their input untouched.
 */
import type { SkillListItem } from '../../../../shared/types/skills';

/** An empty list means no restriction. */
export interface SkillFilter {
  search: string;
  source: string[];
  stage: string[];
  scenario: string[];
  category: string[];
}

export const NO_FILTER: SkillFilter = { search: '', source: [], stage: [], scenario: [], category: [] };

export function filterSkills(skills: SkillListItem[], filter: SkillFilter): SkillListItem[] {
  const search = filter.search.toLowerCase();
  // Choices within one list are alternatives, while the lists together must all pass. Once
  // something is chosen, a skill without that value drops out.
  const passes = (chosen: string[], value?: string) =>
    chosen.length === 0 || (value !== undefined && chosen.includes(value));
  return skills.filter(
    ({ name, description, source, stage, scenario, category }) =>
      (name.toLowerCase().includes(search) || description.toLowerCase().includes(search)) &&
      passes(filter.source, source) &&
      passes(filter.stage, stage) &&
      passes(filter.scenario, scenario) &&
      passes(filter.category, category),
  );
}

interface SkillGroup {
  /** Empty for the skills without a category, which come last. */
  category: string;
  skills: SkillListItem[];
}

export function groupByCategory(skills: SkillListItem[]): SkillGroup[] {
  const groups = new Map<string, SkillListItem[]>();
  for (const skill of skills) {
    const category = skill.category ?? '';
    // A missing category shares the key of an empty one. Appending keeps the skills of a group in
    // their incoming order.
    groups.set(category, [...(groups.get(category) ?? []), skill]);
  }
  // Map keys are unique, so at most one group lacks a category. The comparison therefore never
  // meets two such groups, and that one always sorts behind the rest.
  return [...groups]
    .map(([category, grouped]) => ({ category, skills: grouped }))
    .sort((a, b) => (a.category && b.category ? a.category.localeCompare(b.category) : a.category ? -1 : 1));
}
