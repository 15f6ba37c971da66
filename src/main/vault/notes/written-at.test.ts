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
])('%s was written on %s', (path, day) => expect(writtenAt(path, 7)).toBe(day ? Date.parse(day) : 7));
