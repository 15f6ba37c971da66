/*
 * Runs `textToPutBack` on one file of each kind, as it was before a command and as it is
 * afterwards. Every case is tried twice, first with nothing named and then with the file's own
 * path named, which frees records and conversations but not backups.
 */
import { expect, test } from 'vitest';

import { textToPutBack } from './rules';

const line = (id: string, text = id) => `${JSON.stringify({ id, text })}\n`;
const TALK = line('1', 'Anna') + line('2');
const header = (id: string) => `{"type":"session","id":"${id}"}\n`;
const [note, list, plan, talk, backup] = [
  'a.md',
  '.marigrove/folders.json',
  '.marigrove/canvas/plan.md',
  '.marigrove/sessions/1.jsonl',
  '.marigrove/backups/a.md',
];

test.each<[what: string, path: string, former: string, now: string | undefined, text: string | undefined]>([
  ['a note that is gone', note, 'A', undefined, undefined],
  ['a canvas that is gone', plan, 'A', undefined, 'A'],
  ['a canvas that was emptied', plan, 'A', '', 'A'],
  ['a canvas that was changed', plan, 'A', 'B', undefined],
  ['a list that was changed', list, '{"a":1}', '{}', undefined],
  ['a list that is none any more', list, '{"a":1}', '{_a_:1}', '{"a":1}'],
  ['a backup that was changed', backup, 'A', 'B', 'A'],
  ['a conversation that is gone', talk, TALK, undefined, TALK],
  ['one that has grown', talk, TALK, TALK + line('3'), undefined],
  ['one with its lines in another order', talk, TALK, line('1', 'Anna') + line('3') + line('2'), undefined],
  ['one that was rewritten', talk, TALK, line('1', 'Marianne') + line('2') + line('3'), TALK + line('3')],
  ['one with another id in its header', talk, header('a') + TALK, header('b') + TALK, header('a') + TALK],
  ['one that lacks a line', talk, TALK, line('1', 'Anna'), TALK],
  ['one with broken lines', talk, TALK, TALK.replaceAll('"', '_'), TALK],
])('%s', (_what, path, former, now, text) => {
  // A file that is gone must stay undefined here, since an empty buffer means one that was
  // emptied.
  const put = (rights: Parameters<typeof textToPutBack>[3]) =>
    textToPutBack(path, Buffer.from(former), now === undefined ? undefined : Buffer.from(now), rights);
  expect(put({ named: [], mayDeleteBackups: false })?.toString()).toBe(text);
  // For `a.md`, which is shorter than the prefix, this gives "", but a person's file stays as it
  // is whatever is named.
  const named = path.slice('.marigrove/'.length);
  const isBackup = path === backup;
  expect(put({ named: [named], mayDeleteBackups: false })?.toString()).toBe(isBackup ? text : undefined);
});
