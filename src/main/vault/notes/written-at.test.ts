/*
 * Checks which file names give a day, and that other notes keep the time of the file.
 */
import { expect, test } from 'vitest';

import { writtenAt } from './written-at';

test.each([
  ['Diary/2026-12-23.md', '2026-12-23'],
  ['Diary/20261223 Zoo.md', '2026-12-23'],
  ['Diary/2026_12_23.md', '2026-12-23'],
  ['2026-12-23/Zoo.md', undefined],
  ['2026-12.md', undefined],
  ['2026-13-45.md', undefined],
  ['Order 120261223.md', undefined],
  ['Trip 2027-08-01.md', undefined],
])('%s was written on %s', (path, day) => {
  // Later than 2026-12-23, so that day wins, but earlier than 2027-08-01.
  const mtimeMs = Date.parse('2027-01-01');
  expect(writtenAt(path, mtimeMs)).toBe(day ? Date.parse(day) : mtimeMs);
});
