/*
 * Runs the send queue against real files in temporary vaults and checks where a message is stored
 * at each stage: in the queue file, in its conversation, or in neither after a deletion. The
 * handlers are registered once, so the tests share the queues in memory and the one queue file;
 * each looks at its own conversation or cleans up behind itself. An earlier run that is still
 * active holds messages back, and finishing it lets them go. Writes happen in the background, so
 * the tests wait for them or poll before they read the file.
 */
import { readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { openMemory, playEmbeddings } from '../../../../tests/support/played-memory';
import type { DesktopWindow, EventSink } from '../../../platform/desktop/types';
import { ENQUEUE_SEND } from '../../../shared/internal-channels';
import { appFolders } from '../../app-folders';
import { answerRequest } from '../../ipc/handle';
import { setMainWindow } from '../../ipc/main-window';
import { activeChatRuns } from '../../sessions/active-chat-runs';
import { deleteConversation } from '../../sessions/delete-conversation';
import { createConversation } from '../../sessions/session-system';
import { saveModels } from '../../settings/config-store';
import { setVaultPath } from '../../vault/current-vault';
import { answerMessage, registerSendQueueHandlers, startSendQueues } from './queued-sends';
import { readSendQueues, whenQueuesWritten } from './stored-queues';

saveModels([]); // creates the program's data folder
// This reads the queue file into memory and must come before the first request, which needs the
// handlers.
registerSendQueueHandlers();

test('a queued message is on disk as soon as that is confirmed, and goes with its conversation', async () => {
  const vaultPath = makeVault({});
  setVaultPath(vaultPath);
  const conversationId = (await createConversation()).getSessionId();
  const run = activeChatRuns.enqueue(conversationId); // the message has to wait for it
  const stop = startSendQueues(vaultPath);
  const item = { id: '1', conversationId, text: 'And then?', toolNames: [], createdAt: 0 };
  const model = { config: { providerId: 'p', modelId: 'm' }, choice: {} };
  await answerRequest({} as DesktopWindow, ENQUEUE_SEND, [item, model]);
  expect(readSendQueues()).toEqual({ [conversationId]: { items: [item], model } }); // a crash may follow
  // Closing the vault sends nothing and keeps the queue.
  await stop();

  // Opening it again pauses what was left. The deletion then has to drop the queue itself, so that
  // nothing is due when the run finishes.
  const stopAgain = startSendQueues(vaultPath);
  await deleteConversation(conversationId);
  activeChatRuns.finish(run);
  await stopAgain();
  expect(readSendQueues()).toEqual({});
});

test.each(['queue', 'window'])(
  'a message from the %s is on disk while it waits, and in its conversation before anything is done for it',
  async (from) => {
    const endpoint = await playEmbeddings();
    // Nothing ever settles this promise, so a run that waits for it stays there and its state can
    // be looked at.
    endpoint.hold = new Promise(() => {});
    const { vault: vaultPath } = await openMemory('words');
    const sink = { send: () => {}, sendGrowing: () => {}, isDestroyed: () => false };
    // A queued message is only sent when there is a main window.
    setMainWindow(sink as unknown as DesktopWindow);
    const session = await createConversation();
    const conversationId = session.getSessionId();
    const before = activeChatRuns.enqueue(conversationId);
    const stop = startSendQueues(vaultPath);
    onTestFinished(stop);

    const text = 'And then?';
    const config = { providerId: 'p', modelId: 'm' };
    // The two ways differ in memory: a queued message is in the queue, while one from the window
    // is only among those that are leaving. Saving puts the latter back in front of its queue, so
    // the file looks the same.
    if (from === 'queue') {
      const item = { id: '1', conversationId, text, toolNames: [], createdAt: 0 };
      await answerRequest({} as DesktopWindow, ENQUEUE_SEND, [item, { config, choice: {} }]);
    } else {
      // Not awaited, because the answer cannot end while the search is held. The message is handed
      // to the file before this call returns.
      void answerMessage(sink, {
        messages: [{ role: 'user', content: text }],
        config,
        sessionId: conversationId,
      });
    }
    await whenQueuesWritten();
    expect(session.getMessageCount()).toBe(0);
    // Matched in part, since a message from the window gets a random id and the current time.
    expect(readSendQueues()[conversationId]).toMatchObject({ items: [{ text }], model: { config } });
    activeChatRuns.finish(before);
    await expect.poll(() => endpoint.texts).toContain(text); // its memories are being searched
    expect(session.getMessages()).toMatchObject([{ content: text }]);
    // Once the conversation has the message, its entry is taken away and the file is written
    // again.
    await whenQueuesWritten();
    expect(readSendQueues()).toEqual({});
    // The held run would not end by itself.
    activeChatRuns.abort(conversationId);
  },
);

test('a message that a crash left in the queue and in its conversation leaves the queue', async () => {
  const vaultPath = makeVault({});
  setVaultPath(vaultPath);
  const session = await createConversation();
  const conversationId = session.getSessionId();
  const model = { config: { providerId: 'p', modelId: 'm' }, choice: {} };
  for (const text of ['And then?', 'And later?']) {
    const item = { id: text, conversationId, text, toolNames: [], createdAt: Date.now() };
    await answerRequest({} as DesktopWindow, ENQUEUE_SEND, [item, model]); // it waits for the vault to open
  }
  // Appended after queueing, because a stored question only counts as the queued one if its text
  // is the same and its time is not earlier.
  session.appendUserMessage('And then?');
  onTestFinished(startSendQueues(vaultPath));
  const texts = () => readSendQueues()[conversationId]?.items.map(({ text }) => text);
  // Polled, since starting does not wait for this comparison. The other message stays, as the
  // queue is paused on opening.
  await expect.poll(texts).toEqual(['And later?']);
});

test('a message that cannot be written to its conversation stays on disk', async () => {
  const vaultPath = makeVault({});
  setVaultPath(vaultPath);
  const conversationId = (await createConversation()).getSessionId();
  onTestFinished(startSendQueues(vaultPath));
  // With the folder gone, the conversation cannot be written, so the message is never marked as
  // stored.
  renameSync(vaultPath, `${vaultPath}-moved`);
  onTestFinished(() => renameSync(`${vaultPath}-moved`, vaultPath));
  await answerMessage({ send: () => {}, sendGrowing: () => {}, isDestroyed: () => false } as EventSink, {
    messages: [{ role: 'user', content: 'And then?' }],
    config: { providerId: 'p', modelId: 'm' },
    sessionId: conversationId,
  });
  await whenQueuesWritten();
  // Other conversations may still have entries from earlier tests.
  expect(readSendQueues()[conversationId]?.items).toMatchObject([{ text: 'And then?' }]);
});

test('damaged queued messages are kept aside', () => {
  const { data } = appFolders();
  // Cut off in the middle of a string, as an interrupted write would leave it.
  writeFileSync(join(data, 'queued-messages.json'), '{"a": {"items": [{"text": "And th');
  expect(readSendQueues()).toEqual({});
  const [kept = ''] = readdirSync(data).filter((name) => name.startsWith('queued-messages.json.damaged'));
  expect(readFileSync(join(data, kept), 'utf8')).toContain('And th');
});
