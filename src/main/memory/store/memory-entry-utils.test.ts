import { expect, test } from 'vitest';

import { isPastPlan } from './memory-entry-utils';

test.each([
  ['todo', 'Sees the dentist on 2026-03-17', true],
  ['todo', 'Sees the dentist on 17 March 2026', true],
  ['todo', 'Sees the dentist on March 17, 2026', true],
  ['todo', '2026年3月17日看牙医', true],
  ['todo', 'Sees the dentist on 2026-03-19', false],
  ['todo', 'In Lisbon from 2026-03-17 to 2026-03-24', false],
  ['todo', 'Has to call the plumber', false],
  ['project', 'In use since 2026-03-17', false],
])('%s "%s" is over on 20 March: %j', (category, content, isPast) => {
  expect(isPastPlan({ category, content }, Date.parse('2026-03-20T12:00:00Z'))).toBe(isPast);
});
