import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, sep } from 'node:path';

import { afterAll, expect, test } from 'vitest';

import { followOwnChanges, isOwnChange, type OwnChange, rememberOwnChange } from './own-changes';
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

test('tells a listener of each change with its text and the state before; a deleted folder counts for its files', async () => {
  const path = join(folder, 'in', 'note.md');
  mkdirSync(join(folder, 'in'));
  const changes: OwnChange[] = [];
  const stop = followOwnChanges((change) => void changes.push(change));
  await writeFileAtomic(path, 'one');
  await writeFileAtomic(path, 'two');
  rmSync(join(folder, 'in'), { recursive: true });
  rememberOwnChange(join(folder, 'in'));
  stop();
  await writeFileAtomic(join(folder, 'other.md'), 'not followed');
  expect(changes).toMatchObject([
    { before: '', text: 'one' },
    { before: changes[0]?.after, text: 'two' },
    { path: realpathSync(folder) + sep + 'in', after: undefined },
  ]);
  expect(isOwnChange(path)).toBe(true);
});

test('knows the last ten thousand changes, and lets go of older ones', () => {
  const paths = Array.from({ length: 10_002 }, (_, index) => join(folder, `deleted-${index}`));
  for (const path of paths) rememberOwnChange(path);
  rememberOwnChange(paths[2] ?? '');
  rememberOwnChange(join(folder, 'one more'));
  expect([1, 2, 3, 10_001].map((index) => isOwnChange(paths[index] ?? ''))).toEqual([
    false,
    true,
    false,
    true,
  ]);
});
