import { expressionFor } from '../../../../shared/match-words';
import { createTaskQueue } from '../../../../shared/task-queue';
import type { CompactResult } from '../../../../shared/types/compaction';
import type { Conversation } from '../../../../shared/types/conversations';
import type { ChatMessage } from '../../../../shared/types/messages';
import { isScenarioPrompt } from '../../components/chat/empty-state/scenarios';
import { hasDraft } from '../../components/chat/input/draft';
import { reportUnsaved } from '../../lib/report-unsaved';
import { forgetModelChoice, moveModelChoice, showModelChoice } from '../useSelectedModel';
import { statusOfRun } from './conversation-snapshot';
import {
  clearLastActiveConversationId,
  readLastActiveConversationId,
  writeLastActiveConversationId,
} from './last-active-conversation';
import {
  type ActiveCanvas,
  type FoundText,
  changeConversation,
  getConversation,
  getMessages,
  getShownId,
  openConversation,
  showConversation,
} from './open-conversations';
import { estimateMessagesTokens, useTokenStore } from './useTokenStore';

/** A new conversation before its first message. */
interface Draft {
  folderId: string | null;
  session?: Promise<NewSession | null>;
}

interface NewSession {
  id: string;
  /** The folder in which the person began the conversation. */
  folderId: string | null;
}

let draft: Draft = { folderId: null };

/** Guards against race conditions: numbers each change of conversation, so that answers to older ones are ignored. */
let latestSwitch = 0;

/** A long conversation opens with its last messages, and the earlier ones are loaded afterwards. */
const INITIAL_MESSAGES = 50;

/** Shows an empty conversation. Its session is created with the first message. */
export function newConversation(folderId: string | null = null): void {
  leaveConversation();
  if (!hasDraft()) forgetModelChoice(null); // it was chosen for a message that was never written
  showModelChoice(null);
  clearLastActiveConversationId();
  draft = { folderId: typeof folderId === 'string' ? folderId : null }; // `onClick` may pass an event
}

/** For a deleted folder: a new conversation that was begun there would not be listed anywhere. */
export function forgetFolder(folderId: string): void {
  if (draft.folderId === folderId) draft.folderId = null;
}

/** Closes the conversation on screen. Its running answer continues. */
export function leaveConversation(): void {
  latestSwitch++;
  reopening = undefined;
  draft = { folderId: null };
  showConversation(null);
  useTokenStore.getState().reset();
}

/** Creates the session of the new conversation on screen; null when that fails. */
export function createConversationSession(): Promise<NewSession | null> {
  draft.session ??= startSession(draft); // messages sent in quick succession share one session
  return draft.session;
}

async function startSession(started: Draft): Promise<NewSession | null> {
  const thisSwitch = ++latestSwitch; // cancels a conversation that is still being opened
  const created = await enqueue(() => window.api.sessionCreate('New Conversation')).catch((error) => {
    reportUnsaved(error); // the vault may be missing
    return null;
  });
  if (!created?.sessionId) {
    started.session = undefined; // the next message tries again
    return null;
  }
  const id = created.sessionId;
  openConversation(id);
  moveModelChoice(id);
  if (thisSwitch === latestSwitch) {
    showModelChoice(id);
    showConversation(id);
    writeLastActiveConversationId(id);
  }
  return { id, folderId: started.folderId };
}

/**
 * Opens a stored conversation, together with the answer that is still streaming into it, at its end or at the message that
 * was found.
 */
export async function switchConversation(id: string, found?: FoundText): Promise<void> {
  const thisSwitch = ++latestSwitch;
  const isLatest = () => thisSwitch === latestSwitch;

  const isLoadedWhole = found !== undefined || id === getShownId();
  const stored = await readConversation(id, isLoadedWhole ? undefined : INITIAL_MESSAGES);
  if (!isLatest()) return;
  if (!stored) return;
  const open = getConversation(id);
  // While an answer streams, and after one has failed, the window holds more than the session file.
  const isAhead =
    open !== undefined &&
    (open.pendingRuns.length > 0 ||
      (id !== getShownId() && knowsLastQuestion(open.messages, stored.messages)));
  if (!isAhead) {
    const { title, messages, isBeingAnswered } = stored;
    openConversation(id, { title, messages, status: isBeingAnswered ? statusOfRun(messages) : 'ready' });
  }
  if (id !== getShownId()) {
    // A file from before `chosenModelId` does not tell whether the person chose its last model.
    showModelChoice(id, open?.chosenModelId ?? stored.chosenModelId ?? stored.lastModelId ?? '');
  }
  changeConversation(id, ({ messages }) => ({ found: found && findShown(messages, found) }));
  showConversation(id);
  writeLastActiveConversationId(id);

  await enqueue(async () => {
    if (!isLatest()) return;
    await window.api.sessionLoad(id, true).catch(() => {
      if (isLatest()) useTokenStore.setState({ used: estimateMessagesTokens(getMessages()) });
    });
  });
  const activeCanvas = await findDraftCanvas(id).catch(() => null);
  changeConversation(id, { activeCanvas });
  if (!isAhead && !isLoadedWhole && stored.messages.length === INITIAL_MESSAGES) await addEarlierMessages(id);
}

/** A schedule or a chat app may have gone on in the conversation since its answer has failed here. */
function knowsLastQuestion(shown: ChatMessage[], stored: ChatMessage[]): boolean {
  const last = stored.findLast(({ role }) => role === 'user');
  return !last || shown.some((message) => message.role === 'user' && toText(message) === toText(last));
}

const toText = ({ parts }: ChatMessage): string =>
  parts.map((part) => (part.type === 'text' ? part.text : '')).join('');

/** A message that this window has sent has another id here than in its file until it is loaded from there. */
function findShown(messages: ChatMessage[], found: FoundText): FoundText | undefined {
  const expression = expressionFor(found.text);
  const holdsText = ({ parts }: ChatMessage) =>
    parts.some((part) => part.type === 'text' && expression.test(part.text));
  const shown = messages.find(({ id }) => id === found.messageId) ?? messages.findLast(holdsText);
  return shown && { ...found, messageId: shown.id };
}

let reopening: Promise<void> | undefined;

/** A message that is sent before the last conversation is on screen again belongs to it. */
export const whenReopened = (): Promise<void> | undefined => (getShownId() === null ? reopening : undefined);

export function openLastConversation(): Promise<void> {
  reopening = reopenConversation();
  return reopening;
}

/** One that is not there is still remembered: its vault may have been renamed, or not be the open one. */
async function reopenConversation(): Promise<void> {
  const id = readLastActiveConversationId();
  if (id) await switchConversation(id).catch(() => {});
  if (getShownId() === null) showModelChoice(null);
}

async function addEarlierMessages(id: string): Promise<void> {
  if (!getConversation(id)) return; // the person has moved on
  const stored = await readConversation(id);
  changeConversation(id, ({ messages }) => {
    const known = stored?.messages.findIndex((message) => message.id === messages[0]?.id) ?? 0;
    return known > 0 && stored ? { messages: [...stored.messages.slice(0, known), ...messages] } : {};
  });
}

/** Reloads the messages from the session. If a newer one has appeared meanwhile, the end of its run reloads them. */
export async function reloadConversation(id: string): Promise<void> {
  const shown = getConversation(id)?.messages.at(-1);
  const stored = await readConversation(id);
  if (!stored) return;
  changeConversation(id, ({ messages }) =>
    messages.at(-1) === shown ? { messages: stored.messages, isBehind: false } : { isBehind: true },
  );
}

/** Reads again when a run has ended during the read (race condition): the end of its answer would be missing. */
export async function readConversation(id: string, newest?: number): Promise<Conversation | null> {
  let isOutdated = false;
  const unsubscribe = window.api.onConversationSnapshotUpdate(({ sessionId, status }) => {
    isOutdated ||= sessionId === id && status === 'done';
  });
  const stored = await window.api.conversationGet(id, newest).finally(unsubscribe);
  if (isOutdated) return readConversation(id, newest);
  return stored && { ...stored, messages: stored.messages.map(markScenarioPrompt) };
}

/** The prompt of a scenario is not shown. Its file holds it as an ordinary question. */
const markScenarioPrompt = (message: ChatMessage): ChatMessage =>
  message.role === 'user' && message.parts.some((part) => part.type === 'text' && isScenarioPrompt(part.text))
    ? { ...message, isMeta: true }
    : message;

/** Compacts this conversation: a summary replaces older messages in the model's context. Null when it was stopped. */
export async function compactSession(id: string, instructions?: string): Promise<CompactResult | null> {
  const { compaction } = await enqueue(async () => {
    await window.api.sessionLoad(id, true);
    // In a record, because the queue would wait for a returned promise.
    return { compaction: window.api.sessionCompact(instructions) };
  });
  return compaction;
}

async function findDraftCanvas(conversationId: string): Promise<ActiveCanvas | null> {
  const last = (await window.api.canvasList(conversationId)).at(-1);
  if (!last || last.meta.status === 'published') return null;
  return { identifier: last.meta.identifier || last.id, conversationId };
}

/**
 * A queue for calls about the engine's current session: it compacts and steers the session that was loaded last, so no
 * other load may come in between.
 */
const enqueue = createTaskQueue();
