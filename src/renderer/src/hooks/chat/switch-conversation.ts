import type { CompactResult } from '../../../../shared/types/compaction';
import type { Conversation } from '../../../../shared/types/conversations';
import { reportUnsaved } from '../../lib/report-unsaved';
import {
  clearLastActiveConversationId,
  readLastActiveConversationId,
  writeLastActiveConversationId,
} from './last-active-conversation';
import {
  type ActiveCanvas,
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
  /** Where the person wants the conversation to be. */
  folderId: string | null;
}

let draft: Draft = { folderId: null };

/** Counts the person's moves between conversations: of several, only the answers to the latest one count. */
let latestMove = 0;

/** The end of a conversation is what people look at. It is there long before all of a long one has arrived. */
const NEWEST_FIRST = 50;

/** Empties the view. The conversation gets its session with its first message. */
export function newConversation(folderId: string | null = null): void {
  leaveConversation();
  clearLastActiveConversationId();
  draft = { folderId: typeof folderId === 'string' ? folderId : null }; // a button may hand over its click
}

/** The folder is gone: a conversation that was to be begun there would be found nowhere. */
export function forgetFolder(folderId: string): void {
  if (draft.folderId === folderId) draft.folderId = null;
}

/** Takes the conversation off the screen. If it is being answered, that goes on. */
export function leaveConversation(): void {
  latestMove++;
  draft = { folderId: null };
  showConversation(null);
  useTokenStore.getState().reset();
}

/** Gives the new conversation on screen its session; null when the engine has none to give. */
export function createConversationSession(): Promise<NewSession | null> {
  draft.session ??= startSession(draft); // messages that are sent in one go belong together
  return draft.session;
}

async function startSession(started: Draft): Promise<NewSession | null> {
  const move = ++latestMove; // the last conversation may still be on its way to the screen
  const created = await inOrder(() => window.api.sessionCreate('New Conversation')).catch((error) => {
    reportUnsaved(error); // the vault may be missing
    return null;
  });
  if (!created?.sessionId) {
    started.session = undefined; // the next message tries again
    return null;
  }
  const id = created.sessionId;
  openConversation(id);
  if (move === latestMove) {
    showConversation(id);
    writeLastActiveConversationId(id);
  }
  return { id, folderId: started.folderId };
}

/** Opens a stored conversation; one that is being answered appears as it is, in mid-sentence. */
export async function switchConversation(
  id: string,
  onModelRestored: (modelId: string) => void = () => {},
): Promise<void> {
  const move = ++latestMove;
  const isLatest = () => move === latestMove;

  const stored = await readConversation(id, id === getShownId() ? undefined : NEWEST_FIRST);
  if (!isLatest()) return;
  if (!stored) return clearLastActiveConversationId();
  const open = getConversation(id);
  // Open and off the screen: it is being answered, or has failed to be. The service knows less of that than the window.
  const isAhead = open !== undefined && (open.pendingRuns.length > 0 || id !== getShownId());
  if (!isAhead) {
    const { title, messages, isBeingAnswered } = stored;
    openConversation(id, { title, messages, status: isBeingAnswered ? 'streaming' : 'ready' });
  }
  showConversation(id);
  writeLastActiveConversationId(id);
  if (stored.lastModelId) onModelRestored(stored.lastModelId);

  await inOrder(async () => {
    if (!isLatest()) return;
    await window.api.sessionLoad(id, true).catch(() => {
      if (isLatest()) useTokenStore.setState({ used: estimateMessagesTokens(getMessages()) });
    });
  });
  const activeCanvas = await findDraftCanvas(id).catch(() => null);
  changeConversation(id, { activeCanvas });
  if (!isAhead && stored.messages.length === NEWEST_FIRST) await addEarlierMessages(id);
}

export async function openLastConversation(onModelRestored: (modelId: string) => void): Promise<void> {
  const id = readLastActiveConversationId();
  if (id) await switchConversation(id, onModelRestored).catch(clearLastActiveConversationId);
}

async function addEarlierMessages(id: string): Promise<void> {
  if (!getConversation(id)) return; // the person has moved on
  const stored = await readConversation(id);
  changeConversation(id, ({ messages }) => {
    const known = stored?.messages.findIndex((message) => message.id === messages[0]?.id) ?? 0;
    return known > 0 && stored ? { messages: [...stored.messages.slice(0, known), ...messages] } : {};
  });
}

/** Shows what the session holds now, unless something newer has come on screen meanwhile. */
export async function reloadConversation(id: string): Promise<void> {
  const shown = getConversation(id)?.messages.at(-1);
  const stored = await readConversation(id);
  if (!stored) return;
  changeConversation(id, ({ messages }) =>
    messages.at(-1) === shown ? { messages: stored.messages, isBehind: false } : {},
  );
}

/** Asks again when a run has ended while the answer was on its way: the end of it would be missing. */
async function readConversation(id: string, newest?: number): Promise<Conversation | null> {
  let isOutdated = false;
  const unsubscribe = window.api.onConversationSnapshotUpdate(({ sessionId, status }) => {
    isOutdated ||= sessionId === id && status === 'done';
  });
  const stored = await window.api.conversationGet(id, newest).finally(unsubscribe);
  return isOutdated ? readConversation(id, newest) : stored;
}

/** Puts a summary in the place of older messages, of this conversation and of no other. Null when it was stopped. */
export async function compactSession(id: string, instructions?: string): Promise<CompactResult | null> {
  const { compaction } = await inOrder(async () => {
    await window.api.sessionLoad(id, true);
    return { compaction: window.api.sessionCompact(instructions) }; // in a record, so that nobody waits for its end
  });
  return compaction;
}

async function findDraftCanvas(conversationId: string): Promise<ActiveCanvas | null> {
  const last = (await window.api.canvasList(conversationId)).at(-1);
  if (!last || last.meta.status === 'published') return null;
  return { identifier: last.meta.identifier || last.id, conversationId };
}

let engineCall: Promise<unknown> = Promise.resolve();

/** The engine compacts and steers the session that it opened last, so these calls must not overtake one another. */
function inOrder<Answer>(call: () => Promise<Answer>): Promise<Answer> {
  const answer = engineCall.then(call);
  engineCall = answer.catch(() => {});
  return answer;
}
