import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, expect, test } from 'vitest';

import { isOwnChange, rememberOwnChange } from './own-changes';
import { writeFileAtomic } from './write-file-atomic';

const folder = mkdtempSync(join(tmpdir(), 'own-changes-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('tells what this program has written last from what somebody else has', async () => {
  const path = join(folder, 'note.md');
  symlinkSync(folder, join(folder, 'link'));
  writeFileSync(path, 'by an editor');
  expect(isOwnChange(path)).toBe(false);

  await writeFileAtomic(path, 'by us');
  expect(isOwnChange(path)).toBe(true);
  expect(isOwnChange(join(folder, 'link/note.md'))).toBe(true);

  writeFileSync(path, 'by an editor again');
  expect(isOwnChange(path)).toBe(false);

  rmSync(path);
  expect(isOwnChange(path)).toBe(false);
  rememberOwnChange(path);
  expect(isOwnChange(path)).toBe(true);
});
