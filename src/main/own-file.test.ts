/*
 * Checks on real files that stored records survive a program that stops at a bad moment.
 */
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { appFolders } from './app-folders';
import { ownFile } from './own-file';

test('what a killed program had half written is removed at the next start', () => {
  const { data } = appFolders();
  mkdirSync(data, { recursive: true });
  writeFileSync(join(data, 'texts.json'), '{"a":"Kept"}');
  const leftover = join(data, 'texts.json.50c88c5b-f27c-4232-941c-7957f5455017.tmp');
  writeFileSync(leftover, '{"a":"Deleted since"}');
  // Dates the leftover to 1970, long before this process began. It is `read` that removes it,
  // before looking at the file itself.
  utimesSync(leftover, 1, 1);
  expect(ownFile('texts.json', 'Texts').read()).toEqual({ a: 'Kept' });
  expect(readdirSync(data)).toEqual(['texts.json']);
});

test('a text that moves from one file to another is in one of them at any moment', async () => {
  const [drafts, sent] = [ownFile('drafts.json', 'Drafts'), ownFile('sent.json', 'Sent')];
  drafts.write({ text: 'Water the beans' });
  await drafts.whenWritten();
  sent.write({ text: 'Water the beans', more: 'x'.repeat(20_000_000) }); // takes longer than the next one
  drafts.write({});
  // Both files share one queue, so this also waits for the large write to `sent.json` that was
  // queued earlier. With a queue for each file, the drafts could be emptied first.
  await drafts.whenWritten();
  expect(sent.read()).toMatchObject({ text: 'Water the beans' });
});
