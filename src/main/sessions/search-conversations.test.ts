/*
 * Checks the full-text search against session files that are really written to a temporary vault.
 * The helper fills a conversation through the session manager and then sets the time of its file,
 * so that the order of the results is known. The tests share this vault and build on each other:
 * the first creates three conversations, later ones count on exactly these, and some add more.
 * They must therefore run in the order in which they stand, and one run alone can fail.
 */
import { mkdtempSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { setVaultPath } from '../vault/current-vault';
import { openConversation } from './open-sessions';
import { searchConversations } from './search-conversations';
import { MarigroveSessionManager } from './session-manager';

const vault = mkdtempSync(join(tmpdir(), 'vault-'));
// The search is given no folder, so the vault must be set before the first one.
setVaultPath(vault);

/**
 * Ids differ from run to run. The cast lets the matcher stand where a string is expected.
 */
const messageId = expect.any(String) as string;

/** Creates a conversation whose file has the given modification time, in seconds. */
async function talk(second: number, title: string, ...said: string[]): Promise<void> {
  const session = await MarigroveSessionManager.create(vault);
  session.setSessionName(title);
  for (const text of said) session.appendUserMessage(text);
  // JSON escapes the quotes and the control character, so a query with them cannot be found in the
  // raw line.
  session.appendAssistantMessage([{ type: 'text', text: `She said "${title}" \u001b[1m twice` }]);
  // Plain text, which cannot be parsed as JSON and is therefore searched as it is.
  session.appendToolResult('c', 'read', 'A hidden Lantern');
  session.appendToolResult(
    'd',
    'read',
    JSON.stringify({ path: 'Sea.md', lines: [{ text: 'Two\n"ships"' }] }),
  );
  // Must come after the last append, since writing to the file would set a new time. Seconds go
  // in, but results carry milliseconds: 1 becomes 1000.
  utimesSync(session.getSessionFile(), second, second);
}

test('a search lists matching titles first, then the newest conversations, and shows where the text stands', async () => {
  // "Garden" starts at index 41, so the excerpt starts at 41 - 30 = 11 and keeps 29 of the 40
  // letters before the blank. The 50 characters after the word are a blank and 49 letters.
  const long = `${'a'.repeat(40)} Garden ${'b'.repeat(60)}`;
  // Title and messages give more matches than the three that are shown. The title takes the first
  // place, so "garden three" drops out.
  await talk(1, 'Oldest garden', 'garden one', 'garden two', 'garden three');
  await talk(2, 'Middle', '0123456789 GARDEN');
  await talk(3, 'Newest', long);

  const found = await searchConversations('garden');
  expect(found.map(({ title, updatedAt, matches }) => [title, updatedAt, matches])).toEqual([
    [
      'Oldest garden',
      1000,
      [
        { role: 'title', excerpt: 'Oldest garden' },
        { role: 'user', excerpt: 'garden one', messageId },
        { role: 'user', excerpt: 'garden two', messageId },
      ],
    ],
    [
      'Newest',
      3000,
      [{ role: 'user', excerpt: `...${'a'.repeat(29)} Garden ${'b'.repeat(49)}...`, messageId }],
    ],
    ['Middle', 2000, [{ role: 'user', excerpt: '0123456789 GARDEN', messageId }]],
  ]);
  // A title counts also when newer conversations would fill the list.
  expect((await searchConversations('garden', 1)).map(({ title }) => title)).toEqual(['Oldest garden']);
});

test('words that stand nowhere together are found in one title or message', async () => {
  const found = await searchConversations('two garden');
  expect(found.map(({ title, matches }) => [title, matches])).toEqual([
    ['Oldest garden', [{ role: 'user', excerpt: 'garden two', messageId }]],
  ]);
  // The assistant's message quotes the title and matches too, but a title match is put first.
  expect((await searchConversations('garden oldest'))[0]?.matches[0]?.role).toBe('title');
  expect((await searchConversations('middle ')).map(({ title }) => title)).toEqual(['Middle']); // more is to come
});

test('a match names the message that shows it', async () => {
  // The text stands in a tool result, which is no message of its own in the window. The match must
  // carry the id of the assistant message before it.
  const [result] = await searchConversations('hidden lantern', 1);
  const { messages } = (await openConversation(result!.id, vault)).toConversation();
  expect(result!.matches[0]!.messageId).toBe(messages.find(({ role }) => role === 'assistant')!.id);
});

// The counts hold for the three conversations of the first test. The queries with signs such as
// "(*" must be taken as plain text: as a regular expression, "NEAR(*" would throw.
test.each([
  ['LANTERN', 3], // in a tool result
  ['said "mid', 1],
  ['text', 0], // stored as the type of a block
  ['twice', 3],
  ['"middle" \u001b', 1], // escaped in the file
  ['älter [a]', 0],
  ['new ses', 0],
  [' ', 0],
  ["%_'; DROP", 0],
  ['NEAR(*', 0],
])('%j is found in %i conversations', async (query, count) => {
  expect(await searchConversations(query)).toHaveLength(count);
});

test('of what a tool has answered, a search shows the texts and not the JSON', async () => {
  const found = async (query: string) => (await searchConversations(query, 1))[0]?.matches;
  expect(await found('"ships')).toEqual([{ role: 'toolResult', excerpt: 'Sea.md\nTwo\n"ships"', messageId }]);
  // "lines" is a key in the JSON, and only values are collected.
  expect(await found('lines')).toBeUndefined();
});

test('a newer search ends the older one', async () => {
  // Not awaited, so that both searches run at once. The second raises the counter while the first
  // still waits for the list of sessions, and the first then stops before it reads a file.
  const older = searchConversations('garden');
  expect(await searchConversations('lantern')).toHaveLength(3);
  expect(await older).toHaveLength(0);
});

test('words of which no message holds all are found in a question and its answer', async () => {
  await talk(4, 'Boats', 'Where is the harbour?', 'And the ferry?');
  const [found, ...others] = await searchConversations('ferry twice harbour boats');
  // "ferry", "harbour" and "twice" stand in three different messages. The matches come in the
  // order of the file, not of the query.
  expect([found?.title, others]).toEqual(['Boats', []]);
  expect(found?.matches.map(({ excerpt }) => excerpt.slice(0, 8))).toEqual([
    'Where is',
    'And the ',
    'She said',
  ]);
  expect(await searchConversations('ferry garden')).toEqual([]); // in two conversations
});

test('a search heeds no accents, and knows "ue" for "ü"', async () => {
  await talk(5, 'Tea', 'Crème für Müllers Große');
  // In NFD, "ü" is a "u" followed by a separate accent, so the bytes in the file differ from those
  // of the conversation before.
  await talk(6, 'Tea', 'Crème für Müllers Große'.normalize('NFD'));
  for (const query of ['mueller', 'MULLER', 'Müllers gross', 'creme fur', 'crème für']) {
    const found = await searchConversations(query);
    // The query is part of the comparison so that a failure names it.
    expect([query, ...found.map(({ updatedAt }) => updatedAt)]).toEqual([query, 6000, 5000]);
  }
});

test.each([
  "don't forget ANNA'S",
  'birthday - bring "tea"',
  '清水寺看樱花',
  'the garden gate and old kyoto',
  'snake_case (**kwargs',
  '제주도 여행',
])('%j is found whatever marks and Markdown stand there', async (query) => {
  // Each case adds this conversation again. All copies have the newest time, and the limit of 1
  // leaves a single title.
  await talk(
    7,
    'Trip',
    'Don’t forget Anna’s birthday – bring “tea”',
    '去**清水寺**看樱花',
    'See [the *garden*\u00a0gate](https://example.org/a?b=c#d) and [[Places/Kyoto|old **K**yoto]]',
    'Call snake_case (**kwargs)',
    '제주도 여행.jpg'.normalize('NFD'),
  );
  expect((await searchConversations(query, 1)).map(({ title }) => title)).toEqual(['Trip']);
});
