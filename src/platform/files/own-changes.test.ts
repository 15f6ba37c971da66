/*
 * Registers a listener, changes one file through its real path and through a link, and compares
 * the collected records in order. Writes report themselves, while deletions are made or claimed by
 * hand and then reported.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, expect, test } from 'vitest';

import { followOwnChanges, type OwnChange, rememberOwnChange, rememberOwnDeletion } from './own-changes';
import { writeFileAtomic } from './write-file-atomic';

const folder = mkdtempSync(join(tmpdir(), 'own-changes-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('tells a listener of each change with its text and the state before, under one name for each file', async () => {
  mkdirSync(join(folder, 'in'));
  symlinkSync(folder, join(folder, 'link'));
  const path = join(folder, 'in', 'note.md');
  const changes: OwnChange[] = [];
  const stop = followOwnChanges((change) => void changes.push(change));
  await writeFileAtomic(path, 'one');
  await writeFileAtomic(join(folder, 'link/in/note.md'), 'two');
  // The file still exists here, yet the record must carry no state after the change.
  rememberOwnDeletion(path); // a snapshot may have put it back at once
  rmSync(join(folder, 'in'), { recursive: true });
  // The folder is gone and cannot be resolved itself, so its name is joined to the resolved
  // parent.
  rememberOwnChange(join(folder, 'link/in'));
  stop();
  await writeFileAtomic(join(folder, 'other.md'), 'not followed');
  // The temporary folder may itself lie behind a link, and the records hold resolved paths.
  const real = realpathSync(folder);
  const note = join(real, 'in', 'note.md');
  expect(changes).toEqual([
    { path: note, before: '', text: 'one', after: expect.any(String) },
    { path: note, before: changes[0]?.after, text: 'two', after: expect.any(String) },
    { path: note },
    { path: join(real, 'in'), after: undefined },
  ]);
});
