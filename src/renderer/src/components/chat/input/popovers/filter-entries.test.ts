import { expect, test } from 'vitest';

import { matchesName } from './filter-entries';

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
