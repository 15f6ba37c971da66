/*
 * Lets another writer touch a note while `changeText` works on it, and checks that the result
 * holds the text of both.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { changeText } from './change-text';

test.each([
  ['written in place', (note: string) => writeFileSync(note, 'theirs')],
  [
    'replaced by a file of the same size',
    (note: string) => {
      // "their" is as long as "first", so the size alone cannot reveal the replacement.
      writeFileSync(`${note}.new`, 'their');
      renameSync(`${note}.new`, note);
    },
  ],
])('a note that another program has %s while it is changed keeps both changes', async (_, save) => {
  const note = join(makeVault({ 'a.md': 'first' }), 'a.md');
  const seen: string[] = [];
  await changeText(note, (text) => {
    // `push` returns the new length, so the other program saves during the first call only and the
    // second attempt succeeds.
    if (seen.push(text) === 1) save(note);
    return `${text} and ours`;
  });
  expect(seen).toHaveLength(2);
  expect(readFileSync(note, 'utf8')).toMatch(/^theirs? and ours$/);
});

test('a note that another program has emptied to write it anew is changed only when it is complete', async () => {
  const note = join(makeVault({ 'a.md': 'first' }), 'a.md');
  writeFileSync(note, '');
  // After 30 ms the emptied note still counts as being written, because that takes 100 ms without
  // a change.
  setTimeout(() => writeFileSync(note, 'theirs'), 30);
  await changeText(note, (text) => `${text} and ours`);
  expect(readFileSync(note, 'utf8')).toBe('theirs and ours');
});
