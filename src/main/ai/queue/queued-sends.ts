import { randomUUID } from 'node:crypto';

import type { EventSink } from '../../../platform/desktop/types';
import { messageModelDraft } from '../../../shared/drafts';
import {
  ENQUEUE_SEND,
  type QueuedSend,
  type QueueModel,
  QUEUED_SEND_STARTED,
  REMOVE_QUEUED_SEND,
  SEND_QUEUED_NOW,
  SEND_QUEUES_CHANGED,
} from '../../../shared/internal-channels';
import type { StreamChatRequest } from '../../../shared/types/chat';
import { readDraft } from '../../drafts/drafts';
import { handle } from '../../ipc/handle';
import { getMainWindow, sendToMainWindow } from '../../ipc/main-window';
import { chooseChatModel } from '../../model/choose-model';
import { activeChatRuns } from '../../sessions/active-chat-runs';
import { beforeConversationDeleted } from '../../sessions/delete-conversation';
import { openConversation } from '../../sessions/open-sessions';
import { saveConversation } from '../../sessions/save-conversation';
import { getStoredVaultPath } from '../../settings/config-store';
import { answerChatRequest } from '../run/chat-request';
import { drop, enqueue, findDue, pause, putBack, remove, sendNext, type SendQueues } from './send-queues';
import { readSendQueues, whenQueuesWritten, writeSendQueues } from './stored-queues';

/** Of all vaults: a conversation keeps its queue while another vault is open. */
let queues: SendQueues = {};
let isVaultOpen = false;
/**
 * Sent messages that are not in their conversation yet, by id, because another run is before them. The file has them until
 * then, so that after a crash they are in the queue.
 */
const leaving = new Map<string, { item: QueuedSend; model: QueueModel }>();
/** Conversations whose queue is being sent, one message after another. */
const beingSent = new Set<string>();

export function registerSendQueueHandlers(): void {
  queues = readSendQueues();
  activeChatRuns.hasQueuedMessage = (id) => isVaultOpen && findDue(queues, id) !== undefined;
  handle(ENQUEUE_SEND, (item, model) => {
    change(enqueue(queues, item, model));
    void sendInTurn(item.conversationId);
    return whenQueuesWritten(); // the page forgets the text when this is answered
  });
  handle(SEND_QUEUED_NOW, (item, model) => {
    const changed = sendNext(queues, item, model);
    if (changed === queues) return; // it has just been sent, and its answer must not be stopped
    change(changed);
    activeChatRuns.stop(item.conversationId);
    void sendInTurn(item.conversationId);
  });
  handle(REMOVE_QUEUED_SEND, (conversationId, id) => change(remove(queues, conversationId, id)));
  // Before the deletion, or the next message would be sent when it ends the run.
  beforeConversationDeleted((id) => {
    change(drop(queues, id));
    for (const { item } of leaving.values()) if (item.conversationId === id) markStored(item.id);
  });
}

/**
 * Vault service: sends queued messages while the vault is open. Those that were left when it was closed wait for the
 * person, because much may have changed since.
 */
export function startSendQueues(vaultPath: string): () => Promise<void> {
  queues = Object.keys(queues).reduce(pause, queues);
  isVaultOpen = true;
  tellSendQueues();
  void removeStored(vaultPath);
  return async () => {
    isVaultOpen = false;
    await whenQueuesWritten();
  };
}

/** After a crash the file still has messages that had just reached their conversation. */
async function removeStored(vaultPath: string): Promise<void> {
  for (const [id, { items }] of Object.entries(queues)) {
    const session = await openConversation(id, vaultPath).catch(() => undefined); // or it belongs to another vault
    const questions = session?.getMessages().filter(({ role }) => role === 'user') ?? [];
    for (const { id: itemId, text, createdAt } of items) {
      const place = questions.findIndex((known) => known.content === text && known.timestamp >= createdAt);
      if (place === -1) continue;
      questions.splice(place, 1); // the same text may wait once more
      change(remove(queues, id, itemId));
    }
  }
}

export function tellSendQueues(): void {
  const shown = Object.entries(queues).map(([id, { items, isPaused = false }]) => [id, { items, isPaused }]);
  sendToMainWindow(SEND_QUEUES_CHANGED, Object.fromEntries(shown));
}

function change(changed: SendQueues): void {
  if (changed === queues) return;
  queues = changed;
  save();
  tellSendQueues();
}

const save = (): void =>
  writeSendQueues([...leaving.values()].reduce((all, { item, model }) => putBack(all, item, model), queues));

/** A message that cannot be written to its conversation (full disk, vault moved) stays in the file. */
function markStored(id: string): void {
  if (leaving.delete(id)) save();
}

/** Sends the messages of one conversation, each after the answer to the one before; with or without a window. */
async function sendInTurn(conversationId: string): Promise<void> {
  if (beingSent.has(conversationId)) return; // the loop below takes the new message as well
  beingSent.add(conversationId);
  try {
    for (;;) {
      if (await activeChatRuns.whenIdle(conversationId)) change(pause(queues, conversationId));
      const due = findDue(queues, conversationId);
      const queue = queues[conversationId];
      if (!due || !queue || !isVaultOpen) return;
      const model = currentModel(conversationId, queue.model);
      leaving.set(due.id, { item: due, model });
      // The others keep this model: the choice is stored now, and no longer a draft.
      change(remove({ ...queues, [conversationId]: { ...queue, model } }, conversationId, due.id));
      send(due, model);
    }
  } finally {
    beingSent.delete(conversationId);
  }
}

/**
 * The model that is chosen for the conversation now, as its record is now. A message that was sent without the queue, and is there
 * after a crash, does not say what was chosen.
 */
function currentModel(conversationId: string, queued: QueueModel): QueueModel {
  const draft = readDraft(getStoredVaultPath(), messageModelDraft(conversationId));
  const { chosenModelId } = { ...queued.choice, ...(typeof draft === 'string' && { chosenModelId: draft }) };
  const model = chosenModelId === undefined ? undefined : chooseChatModel(chosenModelId);
  if (!model) return queued;
  const { id: lastModelId, providerId, modelId, contextWindow, supportsVision } = model;
  return {
    config: { providerId, modelId, contextWindow, supportsVision },
    choice: { lastModelId, chosenModelId },
  };
}

function send(item: QueuedSend, { config, choice }: QueueModel): void {
  const { conversationId: id, text, docRefs, imageRefs, toolNames: selectedTools } = item;
  const window = getMainWindow();
  if (!window) return;
  const assistantMessageId = randomUUID();
  window.send(QUEUED_SEND_STARTED, { item, assistantMessageId, chosenModelId: choice.chosenModelId });
  const request = {
    messages: [{ role: 'user' as const, content: text }],
    config,
    context: { docRefs, imageRefs, selectedTools },
    sessionId: id,
    assistantMessageId,
  };
  void answerChatRequest(window, request, () => markStored(item.id));
  void saveConversation({ id, title: '', messages: [], ...choice });
}

/** Answers a message that a person has sent without the queue. */
export function answerMessage(window: EventSink, request: StreamChatRequest): Promise<void> {
  const { sessionId: conversationId, messages, config, context = {} } = request;
  const text = messages.findLast(({ role }) => role === 'user')?.content;
  if (!conversationId || !text) return answerChatRequest(window, request);
  const { docRefs, imageRefs, selectedTools: toolNames = [] } = context;
  const id = randomUUID();
  const item = { id, conversationId, text, docRefs, imageRefs, toolNames, createdAt: Date.now() };
  leaving.set(id, { item, model: { config, choice: {} } });
  save();
  return answerChatRequest(window, request, () => markStored(id));
}
