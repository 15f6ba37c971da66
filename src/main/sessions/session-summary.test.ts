/*
 * Checks the summaries on real files in a temporary folder. The first test writes small files line
 * by line, damaged lines included; the second compares sizes around the limit above which only the
 * two ends are read; the last lets a session manager grow a file past that limit and reads its
 * summary after every message.
 */
import { appendFileSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { MarigroveSessionManager } from './session-manager';
import { readSessionSummary } from './session-summary';

const folder = mkdtempSync(join(tmpdir(), 'summaries-'));
const MIB = 1024 * 1024;

const header = { type: 'session', id: 'S', timestamp: '2026-06-01T13:01:33.792Z' };
const title = (name: string) => ({ type: 'session_info', id: 't', timestamp: '', name });
const meta = (data: object) => ({ type: 'custom', id: 'c', customType: 'session_meta', data });
const said = (role: string, content: unknown) => ({
  type: 'message',
  id: 'm',
  message: { role, content },
});

/**
 * Strings are written as they are, which allows broken lines. The random name keeps an earlier
 * cached summary from answering.
 */
function summarize(...lines: (object | string)[]) {
  const path = join(folder, `${crypto.randomUUID()}.jsonl`);
  writeFileSync(
    path,
    lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line))).join('\n'),
  );
  return readSessionSummary(path);
}

test('a summary holds the newest of each kind and counts what the person said', () => {
  const call = [{ type: 'toolCall', id: 'c', name: 'read', arguments: {} }];
  const lines = [
    header,
    title('First'),
    said('user', 'one'),
    { message: { role: 'user', content: 'two' }, type: 'message' }, // another order of the keys
    '{"type":"message","id":"cut","message":{"role":"user","content":"lost',
    meta({ pinned: true }),
    title('Second'),
    said('assistant', [
      { type: 'thinking', thinking: 'Hm' },
      { type: 'text', text: ' ' },
      { type: 'text', text: ' the\nanswer ' },
    ]),
    said('assistant', call),
    said('toolResult', 'found'),
    '\0\0',
    meta({ pinned: false, tags: ['a'] }),
  ];
  // The last assistant message holds only a tool call, so the preview comes from the one before,
  // past its blank block. The cut line is not counted, and the newer metadata replaces the older
  // instead of merging with it.
  const { id, timestamp } = header;
  const rest = { id, timestamp, name: 'Second', meta: { pinned: false, tags: ['a'] }, preview: 'the answer' };
  expect(summarize(...lines)).toEqual({ ...rest, messageCount: 2 });
  expect(summarize(title('No header'), said('user', 'one'))).toBeNull();
  expect(readSessionSummary(join(folder, 'missing.jsonl'))).toBeNull();
});

test.each([
  [MIB, 1, 'Old'],
  [MIB + 1, 1049, 'Old'],
  [1_500_000, 1500, 'Old'],
])('a file of %i bytes counts %i messages', (size, messageCount, name) => {
  const start = `${[header, title('Old'), meta({ pinned: true })].map((line) => JSON.stringify(line)).join('\n')}\n`;
  const empty = JSON.stringify(said('user', ''));
  const path = join(folder, `${size}.jsonl`);
  // The filler makes the file exactly `size` bytes long. All text is ASCII, so string lengths
  // equal bytes.
  writeFileSync(path, start + JSON.stringify(said('user', 'x'.repeat(size - start.length - empty.length))));
  const summary = readSessionSummary(path);
  expect(summary).toMatchObject({ name, messageCount });
  expect(summary?.isCountEstimated ?? false).toBe(size > MIB);
  // Above the limit, the 64 KiB tail lies inside the one long message, and the head yields only
  // header and title, so the metadata is not found.
  expect(summary?.meta).toEqual(size > MIB ? null : { pinned: true });

  appendFileSync(path, `\n${JSON.stringify(title('New'))}\n`); // a file that has changed is read again
  expect(readSessionSummary(path)?.name).toBe('New');
});

test('however long a conversation grows, its summary knows its title and metadata', async () => {
  const session = await MarigroveSessionManager.create(folder);
  session.setSessionName('Long');
  session.appendSessionMeta({ pinned: true, folderId: 'f' });
  let seen = 0;
  for (let turn = 0; turn < 80; turn++) {
    // The message of 200,000 characters alone is longer than the tail, so title and metadata have
    // to follow it within the same call.
    session.appendUserMessage('x'.repeat(turn === 70 ? 200_000 : 20_000));
    const summary = readSessionSummary(session.getSessionFile());
    if (summary?.name === 'Long' && summary.meta?.pinned && summary.meta.folderId === 'f') seen++;
  }
  expect(seen).toBe(80);
  // About 52 messages fit below 1 MiB. Rewriting both records with each of the remaining 28 or so
  // would add some 56 entries, more than the 40 allowed.
  expect(session.getEntries().length).toBeLessThan(80 + 2 + 40); // not rewritten with every message
});
