/*
 * Plays two computers as two running programs, each with a vault of its own, and copies files
 * between the vaults when a test calls its sync function. The model is scripted on each side, so a
 * test decides what is answered or extracted and can read what was asked. Each test lets the two
 * sides drift apart, syncs, and checks that both arrive at the same state. Where the program
 * writes or notices something in its own time, the test polls before it goes on.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import Database from 'better-sqlite3';
import { expect, test } from 'vitest';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../src/shared/default-settings';
import { openChatScreen } from './support/chat-screen';
import { startChatting, startConversation } from './support/conversation';
import { syncFolders } from './support/sync-folders';

type Chat = Awaited<ReturnType<typeof openChatScreen>>;

const QUESTION = 'Where do bees sleep?';

/** The questions that the model got with its last request. */
const askedBefore = ({ model }: Chat) => {
  const messages = model.requests.findLast(({ path }) => path === '/chat/completions')?.body.messages;
  return JSON.stringify(messages);
};

async function makeFolder(chat: Chat, name: string) {
  // The name is typed into whatever has the focus after this click.
  await chat.click('New Folder');
  await chat.page.keyboard.type(name);
  await chat.press('Enter');
  await chat.sees(name);
}

test('a conversation that two computers continue at the same time holds what was said on both', async () => {
  const [one, other] = [await openChatScreen(), await openChatScreen()];
  const sync = syncFolders([one.vault, other.vault].map((vault) => join(vault, '.marigrove')));
  // The request for a title is told apart by the start of its prompt, so it does not use up the
  // reply meant for the chat.
  one.model.replyTo(/^你是对话标题生成器/, 'Sleeping bees');
  one.model.reply('In flowers.');
  await one.send(QUESTION);
  await one.shows(QUESTION, 'In flowers');
  await one.sees('Sleeping bees');
  sync();
  // The page loads again to show what the sync brought.
  await other.page.reload();
  await other.click('Sleeping bees');
  await other.shows(QUESTION, 'In flowers');

  // No sync happens between here and the folders, so each side continues from the same first
  // answer without knowing of the other's turn.
  one.model.reply('Yes, wasps too.');
  other.model.reply('No, ants never.');
  await one.send('And wasps?');
  await one.shows(QUESTION, 'In flowers', 'And wasps', 'wasps too');
  await other.send('And ants?');
  await other.shows(QUESTION, 'In flowers', 'And ants', 'ants never');
  await makeFolder(one, 'Insects');
  await makeFolder(other, 'Garden');
  expect(sync()).toBe(2); // the conversation and the list of folders

  const all = [QUESTION, 'In flowers', 'And wasps', 'wasps too', 'And ants', 'ants never'];
  for (const chat of [one, other]) {
    await chat.page.reload();
    await chat.shows(...all);
    await chat.sees('Insects');
    await chat.sees('Garden');
  }
  // Both sides have merged by now; had they written different results, this sync would still find
  // something to copy.
  expect(sync()).toBe(0);
  for (const { vault } of [one, other]) {
    expect(readdirSync(join(vault, '.marigrove/sessions'))).toHaveLength(1); // the copies are gone
  }
  other.model.reply('All of them.');
  await other.send('Who sleeps longest?');
  await other.shows(...all, 'Who sleeps longest', 'All of them');
  // Seeing both turns on the page is not enough: the model must also be sent both as context.
  for (const text of ['And ants?', 'And wasps?']) expect(askedBefore(other)).toContain(text);
});

/** When a memory was last forgotten, as the file of the store has it without its log: a service carries that alone. */
function forgottenAt(vault: string): number {
  const store = readFileSync(join(vault, '.marigrove', 'memory.db'));
  // Bytes 18 and 19 of a SQLite file say whether it uses a write-ahead log, and 1 means that it
  // does not. A database opened from a buffer has no log beside it. The change is made to the copy
  // in memory, not to the file.
  store.fill(1, 18, 20); // needs no log
  const time = new Database(store).prepare("SELECT value FROM schema_version WHERE key = 'forgotten_at'");
  // Without such a row this is NaN, which fails each comparison, so a poll keeps waiting.
  return Number(time.pluck().get());
}

const EXTRACT = /^你是记忆抽取助手/;

/** Two computers that extract memories, and one that both have: the other was told it in this message. */
async function startRemembering(content: string, message: string) {
  const { dream } = DEFAULT_MEMORY_SYSTEM_CONFIG;
  // Spread at each level, because the defaults are shared and must not change.
  const extracting = { ...dream, extract: { ...dream.extract, enabled: true } };
  const memorySystem = { ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: true, dream: extracting };
  const [one, other] = [await startChatting({ memorySystem }), await startChatting({ memorySystem })];
  const sync = syncFolders([one.vault, other.vault]);
  other.model.reply({ toolCalls: [{ name: 'save_memory', args: { content } }] }, 'I will remember that.');
  await (await startConversation(other.app)).say(message);
  sync();
  await expect.poll(() => one.app.api('memoryList')).toMatchObject([{ content }]);
  const [memory] = await one.app.api('memoryList');
  return { one, other, sync, memory };
}

test('a memory that one computer forgets is not extracted again from what was said on the other', async () => {
  const content = 'Is pregnant';
  const { one, other, sync, memory } = await startRemembering(content, 'I am pregnant.');
  // The model would offer the forgotten memory again at each extraction.
  other.model.replyTo(EXTRACT, JSON.stringify([{ category: 'general', content }]));
  // Taken before the deletion, so the stored time cannot be earlier.
  const deletedAt = Date.now();
  await one.app.api('memoryDelete', memory!.id);
  // The sync copies files, so the time must have reached the database file itself first.
  await expect.poll(() => forgottenAt(one.vault)).toBeGreaterThanOrEqual(deletedAt);
  sync();
  // The second run catches a memory that would come back one run later.
  for (let run = 0; run < 2; run++) await other.app.api('memoryDreamRun');
  expect(await other.app.api('memoryList')).toEqual([]);
});

test('after a memory was corrected, what is said on both computers is extracted, and nothing that was said before', async () => {
  const { one, other, sync, memory } = await startRemembering('Lives in Munich', 'I live in Munich.');
  const notes = [one, other].map(({ vault }) => join(vault, DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName));
  // Notes are synced apart from the vault, so the correction can reach the other computer before
  // the store does.
  const syncNotes = syncFolders(notes);
  syncNotes();
  const talks = [await startConversation(one.app), await startConversation(other.app)];
  // Said before the correction, so it must not turn up in the extraction below.
  await talks[0]!.say('Munich is big.');
  const correctedAt = Date.now();
  await one.app.api('memoryUpdate', memory!.id, { content: 'Lives in Bonn' });
  for (const talk of talks) await talk.say('I have a cat.');
  syncNotes(); // the other computer notices it by the note, and its store comes back
  await expect.poll(() => forgottenAt(other.vault)).toBeGreaterThanOrEqual(correctedAt);
  sync();
  for (const { app, model } of [one, other]) {
    await app.api('memoryDreamRun');
    const asked = model.requests.filter(({ system }) => EXTRACT.test(system));
    expect(asked.map(({ question }) => question.match(/^用户: .*/gm))).toEqual([['用户: I have a cat.']]);
  }
});
