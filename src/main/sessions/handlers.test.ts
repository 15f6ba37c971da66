/*
 * Sends requests through the registered conversation and folder handlers, and checks the answers
 * together with the files they leave in a real temporary vault. Handlers are registered once on
 * load, while each test gets an empty vault, made current before it begins. Tests often create
 * conversations directly through the session manager and change them through channels, so both
 * ways must lead to the same state. Some write or copy files by hand to imitate damage, sync
 * services and other computers.
 */
import {
  appendFileSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import type { DesktopWindow } from '../../platform/desktop/types';
import type { RequestChannel } from '../../shared/channel';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Conversation } from '../../shared/types/conversations';
import type { ChatMessage, MessagePart } from '../../shared/types/messages';
import { answerRequest } from '../ipc/handle';
import { limitToolResult } from '../tool-results/limit-tool-result';
import { setVaultPath } from '../vault/current-vault';
import { activeChatRuns, runInSession } from './active-chat-runs';
import { registerConversationHandlers } from './handlers';
import { forgetConversations, getOpenConversation, openConversation } from './open-sessions';
import { registerSessionHandlers } from './session-handlers';
import { MarigroveSessionManager } from './session-manager';

registerConversationHandlers();
registerSessionHandlers();

const window = {} as DesktopWindow; // none of these channels uses the window
/**
 * NoInfer lets the channel alone decide the argument types, so a wrong argument is a type error
 * instead of widening what is inferred.
 */
const ask = <Args extends unknown[], Answer>(
  channel: RequestChannel<Args, Answer>,
  ...args: NoInfer<Args>
): Promise<Answer> => answerRequest(window, channel, args) as Promise<Answer>;

let vault = '';
let sessions = '';

// Only the vault folder is created here. The sessions path is just composed, so a test that writes
// into it by hand has to create it first.
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'vault-'));
  sessions = join(vault, '.marigrove', 'sessions');
  setVaultPath(vault);
});

/**
 * Persisting at the end gives even a conversation without messages a file, which tests rely on
 * when they set its time or write next to the sessions folder.
 */
async function newSession(name?: string, ...said: string[]): Promise<MarigroveSessionManager> {
  const session = await MarigroveSessionManager.create(vault);
  if (name) session.setSessionName(name);
  for (const text of said) session.appendUserMessage(text);
  session.persist();
  return session;
}

const message = (role: ChatMessage['role'], ...parts: MessagePart[]): ChatMessage => ({
  id: crypto.randomUUID(),
  role,
  parts,
  createdAt: 1,
});
const text = (value: string): MessagePart => ({ type: 'text', text: value });
/**
 * The form in which a window sends a whole conversation to be saved. The times are fixed, so no
 * test can depend on them.
 */
const asConversation = (id: string, title: string, ...messages: ChatMessage[]): Conversation => ({
  id,
  title,
  messages,
  createdAt: 1,
  updatedAt: 1,
});

test('changes of title, tags, folder and project appear in the list and in the conversation', async () => {
  const session = await newSession('New Conversation', 'What is\nAI?');
  const id = session.getSessionId();
  await ask(IPC_CHANNELS.CONVERSATION_RENAME, id, 'On machines');
  // Arrives after the rename by hand, and the title expected below is still "On machines": a
  // generated title must not replace a chosen one.
  await ask(IPC_CHANNELS.AI_SESSION_RENAME, id, 'The title of a model comes late');
  await ask(IPC_CHANNELS.CONVERSATION_PIN, id);
  await ask(IPC_CHANNELS.CONVERSATION_ADD_TAG, id, 'work');
  // The same tag twice must count once, which the tag list below checks with a count of 1.
  await ask(IPC_CHANNELS.CONVERSATION_ADD_TAG, id, 'work');
  await ask(IPC_CHANNELS.CONVERSATION_ADD_TAG, id, 'later');
  await ask(IPC_CHANNELS.CONVERSATION_REMOVE_TAG, id, 'later');
  await ask(IPC_CHANNELS.CONVERSATION_ARCHIVE, id);
  await ask(IPC_CHANNELS.CONVERSATION_UNARCHIVE, id);
  await ask(IPC_CHANNELS.PROJECT_SET, id, 'Garden');
  const folder = await ask(IPC_CHANNELS.FOLDER_CREATE, 'Ideas');
  await ask(IPC_CHANNELS.CONVERSATION_MOVE_TO_FOLDER, id, folder.id);
  const older = await newSession('Another');
  // One second after the epoch is older than anything else here, so the order of the list does not
  // depend on which file was written last.
  utimesSync(older.getSessionFile(), 1, 1);

  // The list and the opened conversation read these separately, so both are compared with the same
  // values.
  const shown = {
    isPinned: true,
    isArchived: false,
    folderId: folder.id,
    tags: ['work'],
    hasCustomTitle: true,
  };
  const rows = await ask(IPC_CHANNELS.CONVERSATION_LIST);
  expect(rows.map((row) => row.title)).toEqual(['On machines', 'Another']);
  // The changes above were appended to the same file, but only what was said counts as a message.
  // The line break of the question becomes a space in the preview.
  expect(rows[0]).toMatchObject({
    id,
    ...shown,
    projectId: 'Garden',
    messageCount: 1,
    preview: 'What is AI?',
  });
  expect(await ask(IPC_CHANNELS.CONVERSATION_GET, id)).toMatchObject({ id, title: 'On machines', ...shown });
  expect(await ask(IPC_CHANNELS.TAG_LIST)).toEqual([{ name: 'work', count: 1 }]);

  await ask(IPC_CHANNELS.FOLDER_DELETE, folder.id);
  expect(await ask(IPC_CHANNELS.FOLDER_LIST)).toEqual([]);
  // Deleting the folder also takes the conversation out of it, with an explicit null. The pin
  // survives, because a new entry changes only the fields it names.
  expect(session.getLastSessionMeta()).toMatchObject({ folderId: null, pinned: true });
});

test('in a copied vault, whose files are all new, the conversations keep their dates', async () => {
  // Three, one and two days ago. Newest first this gives the indexes 1, 2, 0, so neither the order
  // of creation nor its reverse would pass.
  const spokenAt = [3, 1, 2].map((days) => Date.now() - days * 86_400_000);
  const copied: MarigroveSessionManager[] = [];
  for (const now of spokenAt) {
    // Only Date is replaced. Faked timers could stall the asynchronous work of creating a session.
    vi.useFakeTimers({ now, toFake: ['Date'] });
    copied.push(await newSession('Old', 'What is AI?'));
  }
  vi.useRealTimers(); // the files have the real time
  const dates = async () => (await ask(IPC_CHANNELS.CONVERSATION_LIST)).map(({ updatedAt }) => updatedAt);
  expect(await dates()).toEqual([spokenAt[1], spokenAt[2], spokenAt[0]]);
  copied[0]?.appendUserMessage('And now?');
  // The new message moves the oldest conversation to the front with the real time, which is not
  // known exactly. The other two keep their order.
  expect(await dates()).toEqual([expect.any(Number), spokenAt[1], spokenAt[2]]);
});

test('sorting old conversations leaves their dates, but makes their files newer for programs that copy them', async () => {
  const session = await newSession('Old', 'What is AI?');
  const id = session.getSessionId();
  const folder = await ask(IPC_CHANNELS.FOLDER_CREATE, 'Ideas');
  // A whole second as the starting point makes the dates below exact.
  utimesSync(session.getSessionFile(), 1, 1);
  // The order matters: each step must really write something. The tag is removed after it was
  // added, and the folder is deleted while the conversation is still in it, so that the deletion
  // changes the conversation too.
  const changes = [
    () => ask(IPC_CHANNELS.CONVERSATION_RENAME, id, 'On machines'),
    () => ask(IPC_CHANNELS.CONVERSATION_PIN, id),
    () => ask(IPC_CHANNELS.CONVERSATION_UNPIN, id),
    () => ask(IPC_CHANNELS.CONVERSATION_ADD_TAG, id, 'work'),
    () => ask(IPC_CHANNELS.CONVERSATION_REMOVE_TAG, id, 'work'),
    () => ask(IPC_CHANNELS.PROJECT_SET, id, 'Garden'),
    () => ask(IPC_CHANNELS.CONVERSATION_MOVE_TO_FOLDER, id, folder.id),
    () => ask(IPC_CHANNELS.FOLDER_DELETE, folder.id),
    () => ask(IPC_CHANNELS.CONVERSATION_ARCHIVE, id),
    () => ask(IPC_CHANNELS.CONVERSATION_UNARCHIVE, id),
  ];
  const dates = [];
  // One after another, because each date builds on the one before.
  for (const change of changes) {
    await change();
    dates.push((await ask(IPC_CHANNELS.CONVERSATION_LIST))[0]?.updatedAt);
  }
  // Each change moves the file on to the next full second. From 1000 ms the first gives 2000, the
  // second 3000 and the tenth 11000.
  expect(dates).toEqual(changes.map((_, index) => 2000 + index * 1000));
});

test('a window never overwrites a title or stores what a run stores itself', async () => {
  const session = await newSession('New Session');
  const id = session.getSessionId();
  const save = (title: string, ...messages: ChatMessage[]) =>
    ask(IPC_CHANNELS.CONVERSATION_SAVE, asConversation(id, title, ...messages));
  const stored = () => session.toConversation().messages.map(({ parts }) => parts);
  const question = message('user', text('one'), text('two'));
  const answer = message('assistant', text('half an ans'));

  // While a run is active, the window sees its unfinished answer, although nothing of it is in the
  // file yet.
  await runInSession(id, async () => {
    activeChatRuns.updateLiveMessage(id, answer);
    expect((await ask(IPC_CHANNELS.CONVERSATION_GET, id))?.messages).toEqual([answer]);
    await save('Generated', question, answer);
  });
  // A save during the run takes over the title in place of "New Session", but stores no messages,
  // since the run stores them itself.
  expect([session.getSessionName(), stored()]).toEqual(['Generated', []]);

  const failed = message('assistant', { type: 'error', text: 'No', hint: '', category: 'auth', raw: '' });
  await save('Generated again', question, failed);
  // This title is Chinese for "Naming...", a text shown in the meantime that must not be stored as
  // a name.
  await save('正在命名...', question, failed, message('user', text('three')));
  expect(session.getSessionName()).toBe('Generated');
  // The question was sent in both saves but is stored once, with its two text parts joined by a
  // line break. The failed answer is left out, and only the new question is added.
  expect(stored()).toEqual([[text('one\ntwo')], [text('three')]]);

  // An unknown id is reported in the answer; the request itself does not reject.
  expect(await ask(IPC_CHANNELS.CONVERSATION_SAVE, asConversation('nobody', 'x'))).toEqual({
    success: false,
    error: 'Session not found: nobody',
  });
});

test('a deleted conversation stays deleted, whoever still writes to it', async () => {
  const session = await newSession('Doomed', 'one');
  const other = await newSession('Kept');
  const id = session.getSessionId();
  const run = runInSession(id, async ({ signal }) => {
    // Ends only when the run is aborted. If deleting did not abort it, waiting for the run below
    // would never finish.
    await new Promise((resolve) => signal.addEventListener('abort', resolve));
    session.appendAssistantMessage([{ type: 'text', text: 'too late' }]);
  });

  // Opening accepts the beginning of an id, but deleting must not: a part of an id could match a
  // conversation that nobody meant.
  for (const part of ['-', '', id.slice(0, 20), id.slice(1)])
    await ask(IPC_CHANNELS.CONVERSATION_DELETE, part);
  expect(readdirSync(sessions)).toHaveLength(2);
  await ask(IPC_CHANNELS.CONVERSATION_DELETE, id);
  // The late answer is written before the run ends, so the folder is read only after that.
  // Otherwise a file that came back would go unnoticed.
  await run;
  // Cutting off the folder and one separator leaves the bare file name to compare with.
  expect(readdirSync(sessions)).toEqual([other.getSessionFile().slice(sessions.length + 1)]);
  await expect(openConversation(id, vault)).rejects.toThrow(`Session not found: ${id}`);
});

test('all managers of one conversation share its session, however it is opened', async () => {
  const session = await newSession('Shared', 'one');
  const id = session.getSessionId();
  // Opened at the same time by full id, by its first 13 characters and as the most recent one. If
  // each call read the file for itself, they would end up with separate sessions.
  const [a, b, recent] = await Promise.all([
    openConversation(id, vault),
    openConversation(id.slice(0, 13), vault),
    MarigroveSessionManager.continueRecent(vault),
  ]);
  expect(a).toBe(b);
  // Written in turn through different managers. Each has to continue from what the others added,
  // or entries would be missing or out of order.
  a.appendUserMessage('two');
  recent.appendUserMessage('three');
  session.appendUserMessage('four');
  const file = readFileSync(session.getSessionFile(), 'utf8').trimEnd().split('\n');
  // The first two lines are the header and the name, so the messages begin with the third.
  expect(file.slice(2).map((line) => JSON.parse(line).message.content)).toEqual([
    'one',
    'two',
    'three',
    'four',
  ]);
  expect(b.buildSessionContext().messages).toHaveLength(4);
});

/**
 * Seen from the sessions folder, "../../secret" with the ending .jsonl is the file in the vault,
 * and "../secret.jsonl" the one in .marigrove. The test puts a file at both places.
 */
const HOSTILE = [
  '../',
  '/',
  '..\\',
  '..',
  '../../secret',
  '../secret.jsonl',
  '%2e%2e/secret',
  'secret',
  'a\0b',
  '*',
  '',
];

test('no id or name reaches a file outside the conversations', async () => {
  const session = await newSession('Mine', 'hello');
  // A valid header with the id "secret", so that a lookup which got as far as this file would
  // accept it as a conversation.
  const secret = JSON.stringify({ type: 'session', id: 'secret', timestamp: '2026-01-01T00:00:00.000Z' });
  const outside = [join(vault, 'secret.jsonl'), join(vault, '.marigrove', 'secret.jsonl')];
  for (const path of outside) writeFileSync(path, secret);
  // This link has the name of a conversation file but leads out of the folder. Following it for
  // the id "secret" would change or delete what lies outside.
  symlinkSync(join(vault, 'secret.jsonl'), join(sessions, '2026_secret.jsonl'));

  // The same strings also serve as tags, projects, folder names and search texts, since these come
  // from the window as well.
  const attempts = HOSTILE.flatMap((id) => [
    ask(IPC_CHANNELS.CONVERSATION_GET, id),
    ask(IPC_CHANNELS.CONVERSATION_SAVE, asConversation(id, 'x', message('user', text('x')))),
    ask(IPC_CHANNELS.CONVERSATION_DELETE, id),
    ask(IPC_CHANNELS.CONVERSATION_RENAME, id, 'x'),
    ask(IPC_CHANNELS.CONVERSATION_PIN, id),
    ask(IPC_CHANNELS.CONVERSATION_MOVE_TO_FOLDER, id, id),
    ask(IPC_CHANNELS.CONVERSATION_ARCHIVE, id),
    ask(IPC_CHANNELS.CONVERSATION_SEARCH_FULL, id),
    ask(IPC_CHANNELS.CONVERSATION_ADD_TAG, id, id),
    ask(IPC_CHANNELS.PROJECT_SET, id, id),
    ask(IPC_CHANNELS.FOLDER_CREATE, id, id),
    ask(IPC_CHANNELS.FOLDER_RENAME, id, id),
    ask(IPC_CHANNELS.FOLDER_DELETE, id),
    ask(IPC_CHANNELS.FOLDER_REORDER, [id]),
  ]);
  // Some requests reject and others answer quietly. Either is fine here, as only the state of the
  // disk is compared.
  await Promise.allSettled(attempts);

  expect(outside.map((path) => readFileSync(path, 'utf8'))).toEqual([secret, secret]);
  // The one new file is the folder list. None of the names became a file or folder of its own.
  expect(readdirSync(join(vault, '.marigrove')).sort()).toEqual(['folders.json', 'secret.jsonl', 'sessions']);
  expect(existsSync(session.getSessionFile())).toBe(true);
  expect(session.getMessageCount()).toBe(1);
});

test('a folder list that cannot be read is empty, and is kept when a folder is added', async () => {
  await newSession();
  const list = join(vault, '.marigrove', 'folders.json');
  // Cut off in the middle of an entry, so it cannot be parsed.
  writeFileSync(list, '{"folders": [{"id": "a", "na');
  expect(await ask(IPC_CHANNELS.FOLDER_LIST)).toEqual([]);
  // Requested at the same time: if each read the list before the others had written it, only one
  // of the folders would remain.
  const added = await Promise.all(
    ['One', 'Two', 'Three'].map((name) => ask(IPC_CHANNELS.FOLDER_CREATE, name)),
  );
  await ask(IPC_CHANNELS.FOLDER_REORDER, added.map(({ id }) => id).reverse());
  const places = (await ask(IPC_CHANNELS.FOLDER_LIST)).map(({ name, sortOrder }) => [name, sortOrder]);
  // Reordering sets the numbers and leaves the order of the list alone. Reversed, "Three" gets 0,
  // "Two" 1 and "One" 2.
  expect(places).toEqual([
    ['One', 2],
    ['Two', 1],
    ['Three', 0],
  ]);
  // The unreadable list is set aside under a new name before it is replaced, with its content
  // unchanged.
  const kept = readdirSync(join(vault, '.marigrove')).find((name) => name.startsWith('folders.json.damaged'));
  expect(readFileSync(join(vault, '.marigrove', kept ?? ''), 'utf8')).toBe('{"folders": [{"id": "a", "na');

  const later = readdirSync(join(vault, '.marigrove'));
  renameSync(list, `${list}.away`);
  mkdirSync(list); // exists, but is not a readable file
  await expect(ask(IPC_CHANNELS.FOLDER_CREATE, 'Four')).rejects.toThrow('EISDIR');
  // Besides the list moved away above, nothing may have been added: neither another damaged copy
  // nor a half-written file.
  expect(readdirSync(join(vault, '.marigrove')).sort()).toEqual([...later, 'folders.json.away'].sort());
});

test('long results of tools are deleted with their conversation, unless another one names them', async () => {
  // Does what a tool call would do: the full text goes into a file of its own, and the
  // conversation stores the shortened text that names this file.
  const keep = (session: MarigroveSessionManager, result: string) => {
    const shown = limitToolResult(result, 1000, { toolName: 'bash', toolCallId: 'call' });
    session.appendToolResult('call', 'bash', shown);
    return shown;
  };
  const [one, other] = [await newSession('One'), await newSession('Other')];
  // Ten characters repeated 10,000 times are 100,000, far beyond the limit of 1000 above.
  const long = 'Account 1\n'.repeat(10_000);
  keep(one, long);
  keep(one, JSON.stringify({ stdout: long }));
  // The first conversation stores this third result, and the second quotes the shortened text.
  // Both then name the same file.
  other.appendUserMessage(`What is in this?\n${keep(one, long)}`);
  const folder = join(vault, '.marigrove', 'tool-results');
  expect(readdirSync(folder)).toHaveLength(3);

  const elsewhere = `${vault}-elsewhere`;
  // The folder is replaced by a link to its new place. Deleting the conversation must then leave
  // the results alone.
  renameSync(folder, elsewhere);
  symlinkSync(elsewhere, folder);
  // Deleting removes the conversation file, so its content is kept here to be written back for a
  // second deletion with a real folder.
  const copy = readFileSync(one.getSessionFile());
  await ask(IPC_CHANNELS.CONVERSATION_DELETE, one.getSessionId());
  expect(readdirSync(elsewhere)).toHaveLength(3); // a link in a foreign vault may lead anywhere
  // Removes only the link, not the folder it leads to.
  rmSync(folder);
  renameSync(elsewhere, folder);
  writeFileSync(one.getSessionFile(), copy);
  await ask(IPC_CHANNELS.CONVERSATION_DELETE, one.getSessionId());
  // Two results were named by the deleted conversation alone. The third stays until the
  // conversation that quotes it is deleted too.
  expect(readdirSync(folder)).toHaveLength(1);
  await ask(IPC_CHANNELS.CONVERSATION_DELETE, other.getSessionId());
  expect(readdirSync(folder)).toEqual([]);
});

test('folders that two computers have made at the same time are all there, and a deleted one stays deleted', async () => {
  await newSession();
  // The number updatedAt decides between two versions of a folder with the same id.
  const folder = (id: string, name = id, updatedAt = 1) => ({ id, name, parentId: null, updatedAt });
  const write = (name: string, text: string) => writeFileSync(join(vault, '.marigrove', name), text);
  const listOf = (...folders: object[]) => JSON.stringify({ folders }, null, 2);
  const names = async () => (await ask(IPC_CHANNELS.FOLDER_LIST)).map(({ name }) => name);
  write('folders.json', listOf(folder('old'), folder('one')));
  // Here "old" has the number 2 against 1 in the main list, so its new name wins. "two" exists
  // only in this copy.
  write(
    'folders.sync-conflict-20260101-120000-ABCDEFG.json',
    listOf(folder('old', 'renamed', 2), folder('two')),
  );
  write("folders (Ada's conflicted copy 2026-01-01).json", listOf(folder('three')));
  write('folders 2.json', '{"folders": [{"id": "half'); // still being copied
  // The half-copied file adds nothing, but it does not keep the others from being read either.
  expect(await names()).toEqual(['renamed', 'one', 'three', 'two']);
  // This folder came from a copy alone. The deletion has to outlast that copy, or the next reading
  // would bring the folder back.
  await ask(IPC_CHANNELS.FOLDER_DELETE, 'two');
  expect(await names()).toEqual(['renamed', 'one', 'three']);
});

test('the end of a long conversation is the same, whether its file was read whole or not', async () => {
  const id = crypto.randomUUID();
  const timestamp = new Date().toISOString();
  // Each of these characters takes three bytes in UTF-8, so one text has 30,000 bytes and the 200
  // long ones about 6 MB. Reading from somewhere near the end can therefore begin in the middle of
  // a character.
  const long = '长'.repeat(10_000);
  const stored = [
    { role: 'user', content: long },
    { role: 'assistant', content: [{ type: 'toolCall', id: 'c', name: 'read', arguments: {} }] },
    { role: 'toolResult', toolCallId: 'c', toolName: 'read', content: long },
  ];
  const meta = { type: 'session_meta', pinned: true };
  const lines = [
    { type: 'session', version: 3, id, timestamp, cwd: vault },
    ...Array.from({ length: 300 }, (_, index) => {
      // Goes round question, tool call and result: indexes 0, 1, 2, then 3 is a question again.
      // The 300 entries hold 100 of each.
      const said = { ...stored[index % 3] };
      return { type: 'message', id: `${index}`, parentId: null, timestamp, message: said };
    }),
    { type: 'session_info', id: 'title', parentId: null, timestamp, name: 'Long' },
    {
      type: 'custom',
      id: 'm',
      parentId: null,
      timestamp,
      customType: 'session_meta',
      data: meta,
    },
  ];
  mkdirSync(sessions, { recursive: true });
  writeFileSync(join(sessions, `now_${id}.jsonl`), lines.map((line) => `${JSON.stringify(line)}\n`).join(''));

  const end = await ask(IPC_CHANNELS.CONVERSATION_GET, id, 50);
  // Asking for the last 50 messages must not load the whole conversation as an open session.
  expect(getOpenConversation(id)).toBeUndefined();
  const whole = await ask(IPC_CHANNELS.CONVERSATION_GET, id);
  // A result is shown within the message of its call, so 300 entries become 100 questions and 100
  // answers.
  expect(whole?.messages).toHaveLength(200);
  // Title and pin must be the same in both, as well as the last 50 messages. Only the date may
  // differ.
  expect(end).toEqual({ ...whole, messages: whole?.messages.slice(-50), updatedAt: expect.any(Number) });
});

test('copies of a conversation that a sync service left are neither listed, opened nor left behind', async () => {
  const session = await newSession('Plans', 'Hello');
  const id = session.getSessionId();
  const own = session.getSessionFile();
  const name = basename(own, '.jsonl');
  // Said before copying, so the copies hold the same as the original and nothing is lost with
  // them.
  session.appendUserMessage('Newer');
  const copies = [
    `${name} (conflicted copy)`,
    `${name} 2`,
    `Copy of ${name}`,
    `${name}-LAPTOP`,
    `${name}.sync-conflict-20260101-120000-ABCDEFG`,
  ];
  for (const copy of copies) copyFileSync(own, join(sessions, `${copy}.jsonl`));
  forgetConversations(); // as after a restart
  // The copies are the newer files, yet the original has to be chosen.
  expect((await MarigroveSessionManager.continueRecent(vault)).getSessionFile()).toBe(own);
  expect((await ask(IPC_CHANNELS.CONVERSATION_SEARCH_FULL, 'Newer')).map((found) => found.id)).toEqual([id]);
  expect((await ask(IPC_CHANNELS.CONVERSATION_LIST)).map((row) => row.id)).toEqual([id]);
  expect((await openConversation(id, vault)).getSessionFile()).toBe(own);
  // Opening the conversation has removed the copies, and the original is the only file left.
  expect(readdirSync(sessions)).toEqual([basename(own)]);
});

test('what another computer added to a conversation is read before it goes on', async () => {
  const session = await newSession('Plans', 'Hello');
  const path = session.getSessionFile();
  // The stored line of "Hello" serves as a pattern for an entry of another computer, so the
  // appended line has the real format.
  const [line = ''] = readFileSync(path, 'utf8')
    .split('\n')
    .filter((one) => one.includes('Hello'));
  // Written past the session, which still holds the earlier state in memory.
  appendFileSync(
    path,
    `${line.replace('Hello', 'From elsewhere').replace(/"id":"[^"]+"/, '"id":"elsewhere"')}\n`,
  );
  const meta = { type: 'session_meta', id: 'm', parentId: null, timestamp: '', pinned: true };
  appendFileSync(
    path,
    `${JSON.stringify({ type: 'custom', customType: 'session_meta', id: 'm', data: meta })}\n`,
  );

  // The tag must be added to what the file holds by now. The message and the pin from elsewhere
  // would otherwise be missing below.
  await ask(IPC_CHANNELS.CONVERSATION_ADD_TAG, session.getSessionId(), 'work');
  expect(session.getMessages().map(({ content }) => content)).toEqual(['Hello', 'From elsewhere']);
  expect(session.getLastSessionMeta()).toMatchObject({ pinned: true, tags: ['work'] });
});
