import { expect, test } from 'vitest';

import type { SkillListItem } from '../../../../../../shared/types/skills';
import {
  beginsName,
  filterSkills,
  isWholeName,
  matchesFuzzily,
  matchesName,
  matchesPath,
} from './filter-entries';

test.each([
  ['sow cal', true],
  ['wing ca', true],
  ['sowing ', true],
  ['cal sow', false],
  ['sow it', false],
  ['sowing calendar ', false],
])('"Sowing calendar" while %j is typed: %j', (query, matches) =>
  expect(matchesName('Sowing calendar', query)).toBe(matches),
);

test.each([
  ['budget kitchen', true],
  ['kitchen bud', true],
  ['creme', true],
  ['crème kit', true],
  ['budget for creme ', false], // a word that follows a whole name is text
  ['budget chen', false],
  ['budget md', false],
])('"Kitchen/Budget for crème.md" while %j is typed: %j', (query, matches) =>
  expect(matchesPath('Kitchen/Budget for crème.md', query)).toBe(matches),
);

test.each(['Müller Straße', 'muller strasse', 'mueller strasse'])(
  '%j is typed for "Müller Straße"',
  (query) => {
    const matches = [beginsName, isWholeName, matchesFuzzily, matchesName, matchesPath];
    expect(matches.filter((isMatch) => !isMatch('Müller Straße', query))).toEqual([]);
  },
);

test('the skill whose name fits best comes first', () => {
  const names = ['Letters', 'Handwriting', 'AI Writing', 'Writing plans', 'writing'];
  const skills = names.map((name) => ({ id: name, name, description: 'For writing' }) as SkillListItem);
  expect(filterSkills(skills, 'Writing').map(({ name }) => name)).toEqual(names.toReversed());
  expect(filterSkills(skills, '').map(({ name }) => name)).toEqual(names);
});
