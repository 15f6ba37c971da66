/*
 * Checks the filter, the grouping by category and the reading of a tool name from a skill id,
 * mostly with tables of input and expected result. Three small skills serve the filter and
 * grouping tests.
 */
import { expect, test } from 'vitest';

import type { SkillListItem } from '../../../../shared/types/skills';
import { filterSkills, groupByCategory, NO_FILTER, type SkillFilter } from './filter-skills';
import { getExternalSource } from './skill-labels';

const skill = (name: string, more: Partial<SkillListItem> = {}): SkillListItem => ({
  id: name,
  name,
  description: '',
  source: 'vault',
  ...more,
});
/**
 * The third skill has no stage, category or scenario, so it shows that a missing value fails any
 * restriction on that field.
 */
const skills = [
  skill('Tea', { description: 'Boil WATER', stage: 'capture', category: 'search' }),
  skill('soup', { stage: 'distill', category: 'coding', scenario: 'winter' }),
  skill('bread'),
];

// The search is not trimmed: ' water' matches inside 'Boil WATER', but ' tea' matches nothing. The
// last row finds 'Tea' through the 'B' of its description.
test.each<[Partial<SkillFilter>, string[]]>([
  [{}, ['Tea', 'soup', 'bread']],
  [{ search: 'tEA' }, ['Tea']],
  [{ search: 'water' }, ['Tea']],
  [{ search: ' water' }, ['Tea']],
  [{ search: ' tea' }, []],
  [{ stage: ['capture', 'distill'] }, ['Tea', 'soup']],
  [{ stage: ['capture', 'distill'], category: ['search'] }, ['Tea']],
  [{ scenario: ['winter'] }, ['soup']],
  [{ source: ['claude'] }, []],
  [{ source: ['claude', 'vault'], search: 'b' }, ['Tea', 'bread']],
])('the filter %j finds %j', (filter, found) => {
  expect(filterSkills(skills, { ...NO_FILTER, ...filter }).map(({ name }) => name)).toEqual(found);
});

// The skills go in reversed, so the order of the groups must come from sorting. Within 'coding',
// 'soup' stays before 'cake' because it came first.
test('groups stand by category, the skills without one last', () => {
  const groups = groupByCategory([...skills.toReversed(), skill('cake', { category: 'coding' })]);
  expect(groups.map(({ category, skills: grouped }) => [category, ...grouped.map(({ id }) => id)])).toEqual([
    ['coding', 'soup', 'cake'],
    ['search', 'Tea'],
    ['', 'bread'],
  ]);
});

// The vault is no external source, and 'claude' without a colon is just a name.
test.each([
  ['claude:tea', 'claude'],
  ['vault:tea', undefined],
  ['Tea: all of it', undefined],
  ['claude', undefined],
])('the external source of %j is %j', (id, source) => expect(getExternalSource(id)).toBe(source));
