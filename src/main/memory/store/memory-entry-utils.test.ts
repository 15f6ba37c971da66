/*
 * Runs a table of English and Chinese texts through `isPastPlan` against a fixed clock, so the
 * results don't depend on the day of the run.
 */
import { expect, test } from 'vitest';

import { isPastPlan } from './memory-entry-utils';

// A range counts by its end: 11 to 17 March is over, 17 to 24 March is not.
test.each([
  ['todo', 'Sees the dentist on 2026-03-17', true],
  ['todo', 'Sees the dentist on 17 March 2026', true],
  ['todo', 'Sees the dentist on March 17, 2026', true],
  ['todo', '2026年3月17日看牙医', true],
  ['todo', 'Was in Lisbon from 2026-03-11 to 2026-03-17', true],
  ['todo', 'Sees the dentist on 2026-03-19', false],
  ['todo', 'In Lisbon from 2026-03-17 to 2026-03-24', false],
  ['todo', 'Has to call the plumber', false],
  ['todo', 'Has to pay the rent of 2026-02-01', false],
  ['todo', 'Takes a pill a day from 2026-03-17', false],
  ['todo', '2026年3月17日起每天吃药', false],
  ['todo', 'Pays the fee every year on 2026-03-17', false],
  ['project', 'The shop opens on 2026-03-17', false],
])('%s "%s" is over on 20 March: %j', (category, content, isPast) => {
  // Later than the rent's 2026-02-01, but earlier than the other dates in the table.
  const content_updated_at = Date.parse('2026-03-10T12:00:00Z');
  const now = Date.parse('2026-03-20T12:00:00Z');
  expect(isPastPlan({ category, content, content_updated_at }, now)).toBe(isPast);
});
