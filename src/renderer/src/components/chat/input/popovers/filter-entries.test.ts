/*
 * Checks the order in which filterSkills returns its matches.
 */
import { expect, test } from 'vitest';

import type { SkillListItem } from '../../../../../../shared/types/skills';
import { filterSkills } from './filter-entries';

test('the skill whose name fits best comes first', () => {
  const names = ['Letters', 'Handwriting', 'AI Writing', 'Writing plans', 'writing'];
  const skills = names.map((name) => ({ id: name, name, description: 'For writing' }) as SkillListItem);
  // The distances are 4, 3, 2, 1 and 0; "Letters" is found only through its description.
  expect(filterSkills(skills, 'Writing').map(({ name }) => name)).toEqual(names.toReversed());
  // Each name starts with the empty text, so all tie and the stable sort keeps their order.
  expect(filterSkills(skills, '').map(({ name }) => name)).toEqual(names);
});
