/*
 * Checks that `findWrittenFiles` picks fresh files out of a long answer, at little cost in
 * processor time.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { findWrittenFiles } from './written-files';

test('new files are found without delay beside encoded data', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'written-'));
  for (const name of ['plan.png', 'my plan.png']) writeFileSync(join(folder, name), 'x');
  // `./plan.png` and `plan.png` resolve to one path, which is listed once. `old.png` was not
  // written, so its `stat` fails.
  const answer = `${'A'.repeat(300_000)} (./plan.png) "my plan.png" plan.png, old.png.`;
  const start = cpuTime();
  expect(await findWrittenFiles(answer, folder, Date.now())).toEqual(
    ['plan.png', 'my plan.png'].map((name) => join(folder, name)),
  );
  expect(cpuTime() - start).toBeLessThan(1000);
});
