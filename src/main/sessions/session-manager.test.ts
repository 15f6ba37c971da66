/*
 * Checks what a session manager keeps in memory and in its file: metadata, compaction, listing,
 * the shell's folder and pictures. Most tests append entries and compare the views built from
 * them, such as the context for the model and the messages for the window, which differ on
 * purpose. Where the stored form matters, the file is read directly or opened again with a second
 * manager. Conversations go into one temporary vault, except where a test needs a folder of its
 * own.
 */
import { mkdtempSync, readFileSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { MarigroveSessionManager } from './session-manager';

const vault = mkdtempSync(join(tmpdir(), 'vault-'));
const newSession = () => MarigroveSessionManager.create(vault);

test('a new conversation is empty and writes nothing', async () => {
  const session = await newSession();
  expect(session.buildSessionContext()).toEqual({ messages: [] });
  expect([session.getMessageCount(), session.getFirstMessage(), session.getLeafId()]).toEqual([
    0,
    null,
    null,
  ]);
  expect([session.getLastSessionMeta(), session.getLatestCompaction(), session.getLastRealUsage()]).toEqual([
    null,
    null,
    null,
  ]);
  // The path is known from the start, but the file appears only once something is stored.
  expect(() => readFileSync(session.getSessionFile())).toThrow('ENOENT');
});

test('metadata is merged, and undefined removes a field on disk and in memory', async () => {
  const session = await newSession();
  session.appendSessionMeta({ pinned: true, lastModelId: 'm' });
  // An undefined value removes the field, while a field that is not mentioned stays: "pinned"
  // survives and "lastModelId" goes.
  session.appendSessionMeta({ tags: ['a'], lastModelId: undefined });
  const meta = session.getLastSessionMeta();
  const envelope = {
    type: 'session_meta',
    id: meta?.id,
    parentId: expect.any(String),
    timestamp: meta?.timestamp,
  };
  // Has to be strict, as toEqual would also accept a field that is still there with the value
  // undefined.
  expect(meta).toStrictEqual({ ...envelope, pinned: true, tags: ['a'] });
  const lines = readFileSync(session.getSessionFile(), 'utf8').trimEnd().split('\n');
  // The last line holds the whole merged record and not just the latest change.
  expect(JSON.parse(lines.at(-1) ?? '').data).toStrictEqual(meta);
});

test('after a compaction the context has the summary and the kept messages, without old token counts', async () => {
  const session = await newSession();
  session.appendUserMessage('one');
  session.appendAssistantMessage(
    [{ type: 'text', text: 'two' }],
    { input: 1 },
    { provider: 'p', modelId: 'm' },
  );
  // The id of this entry marks where the kept part begins. "one" and "two" come before it, so only
  // the summary stands for them in the context.
  const kept = session.appendUserMessage('three');
  session.appendToolResult('c', 'read', 'four', true);
  session.appendRealUsage({ inputTokens: 70, totalTokens: 90, modelId: 'm' });
  expect(session.getLastRealUsage()).toMatchObject({ inputTokens: 70, totalTokens: 90, modelId: 'm' });

  session.appendCompaction('so far', kept, 12);
  session.persist();
  session.appendUserMessage('five');
  // The count of 90 was taken before the compaction and no longer fits the shorter context, so it
  // must not be reported.
  expect(session.getLastRealUsage()).toBeNull();
  expect(session.getLatestCompaction()).toEqual({
    summary: 'so far',
    firstKeptEntryId: kept,
    tokensBefore: 12,
  });
  // An array must also match in length here, so nothing besides the summary, the kept entries and
  // the later message may appear.
  expect(session.buildSessionContext().messages).toMatchObject([
    { role: 'compactionSummary', summary: 'so far', timestamp: expect.any(Number) },
    { role: 'user', content: 'three' },
    {
      role: 'toolResult',
      toolCallId: 'c',
      toolName: 'read',
      content: [{ type: 'text', text: 'four' }],
      isError: true,
    },
    { role: 'user', content: 'five' },
  ]);
  // The provider is stored under two names, and the model id as "model".
  expect(session.getEntries()[1]).toMatchObject({
    message: { api: 'p', provider: 'p', model: 'm', usage: { input: 1 } },
  });
  // Unlike the context, this list still has the messages from before the compaction. It leaves out
  // the tool result, and an answer stored as blocks has an empty content.
  expect(session.getMessages().map(({ role, content }) => [role, content])).toEqual([
    ['user', 'one'],
    ['assistant', ''],
    ['user', 'three'],
    ['user', 'five'],
  ]);
});

test('a conversation is listed with its texts', async () => {
  // A folder of its own, because the list would otherwise include the conversations of the other
  // tests.
  const folder = mkdtempSync(join(tmpdir(), 'vault-'));
  const session = await MarigroveSessionManager.create(folder);
  session.setSessionName(' Plans ');
  session.appendUserMessage('one');
  session.appendAssistantMessage([
    { type: 'text', text: 'two' },
    { type: 'thinking', thinking: 'Hm' },
  ]);
  session.appendToolResult('c', 'read', 'three');
  const other = await MarigroveSessionManager.create(folder);
  // Nothing has been appended, so without this call there would be no file to list.
  other.persist();

  // The name is trimmed. The tool result counts as a message, giving three, but neither it nor the
  // thinking is part of the text.
  const info = {
    path: session.getSessionFile(),
    id: session.getSessionId(),
    cwd: folder,
    name: 'Plans',
    created: new Date(session.getHeader().timestamp),
    modified: expect.any(Date),
    messageCount: 3,
    firstMessage: 'one',
    allMessagesText: 'one two',
  };
  const list = await MarigroveSessionManager.list(folder);
  // The order is not checked, since both files are written at almost the same moment.
  expect(list).toHaveLength(2);
  expect(list).toContainEqual(info);
  expect(list).toContainEqual(expect.objectContaining({ firstMessage: '(no messages)', messageCount: 0 }));
});

test('the folder of the shell is kept with the conversation, also in a copy of the vault', async () => {
  const session = await MarigroveSessionManager.create(vault);
  expect(session.getShellFolder()).toBeUndefined();
  session.setShellFolder(join(vault, 'drafts'));
  expect(session.getShellFolder()).toBe(join(vault, 'drafts'));

  const copy = mkdtempSync(join(tmpdir(), 'copy-'));
  // The same file, opened for another vault. A folder inside the vault must follow the vault it is
  // opened for, so "drafts" is now looked up in the copy.
  const copied = await MarigroveSessionManager.open(session.getSessionFile(), copy);
  expect(copied.getShellFolder()).toBe(join(copy, 'drafts'));
  // Of a vault that is reached by a symbolic link, the shell reports the real path.
  const link = `${vault}-link`;
  symlinkSync(vault, link);
  const linked = await MarigroveSessionManager.create(link);
  // Given by its real path, although the session knows the vault by the link. It must still be
  // recognized as inside the vault and come back below the link.
  linked.setShellFolder(join(vault, 'drafts'));
  expect(linked.getShellFolder()).toBe(join(link, 'drafts'));
  // A folder outside the vault has nothing to be relative to and comes back unchanged.
  session.setShellFolder('/elsewhere');
  expect(session.getShellFolder()).toBe('/elsewhere');
});

test('the pictures of a message are shown again with it, and the model gets its text alone', async () => {
  const session = await newSession();
  const images = [{ path: '/pictures/hive.png', mimeType: 'image/png' }];
  session.appendUserMessage('What is wrong here?', { images });
  session.appendUserMessage('And now?');
  // Opened again from the file, so the pictures must have been stored and not just remembered.
  const reopened = await MarigroveSessionManager.open(session.getSessionFile(), vault);
  expect(reopened.toConversation().messages.map(({ parts }) => parts)).toEqual([
    [
      { type: 'image', ...images[0] },
      { type: 'text', text: 'What is wrong here?' },
    ],
    [{ type: 'text', text: 'And now?' }],
  ]);
  // The context has the bare text as content, with no trace of the picture.
  expect(reopened.buildSessionContext().messages.map(({ role, content }) => [role, content])).toEqual([
    ['user', 'What is wrong here?'],
    ['user', 'And now?'],
  ]);
});
