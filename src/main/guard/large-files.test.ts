/*
 * Takes one file through changes on a real disk and checks under which state its content is kept.
 */
import { mkdtempSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openLargeFiles } from './large-files';
import { stateOf } from './snapshot-store';

test('a picture that was kept stays kept when it is touched, renamed, written over and deleted', () => {
  const photos = mkdtempSync(join(tmpdir(), 'photos-'));
  const path = join(photos, '1.jpg');
  const renamed = join(photos, '2.jpg');
  writeFileSync(path, 'Oslo');
  const large = openLargeFiles(mkdtempSync(join(tmpdir(), 'kept-')));
  const keep = (place: string) => large.keep(place, stateOf(place) ?? '');
  const oslo = keep(path);
  // New times make a new state, but inode and size lead to the earlier one, whose content is then
  // compared.
  utimesSync(path, 0, 0);
  renameSync(path, renamed);
  expect(keep(renamed)).toBe(oslo);

  // Also four bytes in the same inode, so only the content tells the two apart.
  writeFileSync(renamed, 'Rome');
  expect(keep(renamed)).not.toBe(oslo);
  rmSync(renamed);
  expect(large.keep(renamed, oslo)).toBe(oslo); // by a look that has found the file a moment before
  large.keepOnly([oslo]);
  expect(readFileSync(large.find(oslo) ?? '', 'utf8')).toBe('Oslo');
});
