import { startOf } from '../../../../shared/cut-text';
import type { QueuedSendStart } from '../../../../shared/internal-channels';
import { isPlaceholderTitle, titleFromText } from '../../../../shared/placeholder-titles';
import { partsOfSentFiles } from '../../../../shared/sent-file-parts';
import type { ModelMessage } from '../../../../shared/types/chat';
import type { ChatMessage, ImageRef } from '../../../../shared/types/messages';
import { createLogger } from '../../lib/logger';
import type { AIService } from '../../services/AIService';
import { type ModelChoice, noteStoredChoice } from '../useSelectedModel';
import {
  PENDING_CONVERSATION_TITLE,
  startConversationTitleGeneration,
} from './conversation-title-generation';
import { changeConversation, getConversation, getShownId, setIsBeginning } from './open-conversations';
import { keepFailure, runChatStream } from './run-chat-stream';
import { createConversationSession } from './switch-conversation';
import {
  addOptimisticConversation,
  clearOptimisticConversation,
  getRow,
  listFirst,
  loadConversations,
  unarchiveConversation,
} from './useConversationList';

const logger = createLogger('send-message');

/** How many earlier messages are sent along. The engine needs them only where it has no session. */
const CONTEXT_MESSAGES = 15;

/** The settings of a message, as they were when the person sent it. */
export interface SendingOptions {
  aiService: AIService;
  modelChoice: ModelChoice;
  activeSkillId: string | null;
}

/** What goes along with a message. */
export interface Attached {
  docRefs?: string[];
  imageRefs?: ImageRef[];
  /** The only tools that the agent may use. Empty means every tool. */
  toolNames?: string[];
}

interface Outgoing extends Attached {
  text: string;
  /** The name of a scenario, when `text` is its prompt: the prompt is hidden, and the name becomes the title. */
  label?: string;
}

/** Sends a message to the conversation on screen; null when the conversation could not be created. */
export async function sendMessage(
  options: SendingOptions,
  outgoing: Outgoing,
): Promise<{ answered: Promise<void> } | null> {
  const shownId = getShownId();
  const { config } = options.aiService;
  // Changes the layout in the key event that sends: a later render would interrupt the next word of an input method.
  setIsBeginning(shownId === null);
  const session = shownId === null ? await createConversationSession() : { id: shownId, folderId: null };
  if (!session) {
    setIsBeginning(false);
    logger.warn('Unable to create conversation session');
    return null;
  }
  const { id, folderId } = session;
  if (getRow(id)?.isArchived) {
    // It goes on, so it belongs in the list again.
    unarchiveConversation(id).catch((error: unknown) => logger.error('failed to unarchive:', error));
  }
  const { text, docRefs, imageRefs, toolNames = [], label } = outgoing;
  const earlier = getConversation(id)?.messages ?? [];
  if (earlier.length === 0) addOptimisticRow(id, folderId, outgoing);

  const assistantMessageId = crypto.randomUUID();
  const question = showQuestion(id, assistantMessageId, outgoing);
  changeConversation(id, { chosenModelId: options.modelChoice.chosenModelId, found: undefined });
  setIsBeginning(false);
  // Saved before the answer, because the window may be closed by its end.
  const [first = question] = earlier.filter(({ role }) => role === 'user');
  const saved = saveConversation(
    id,
    label ?? titleFromText(toModelMessage(first).content),
    options.modelChoice,
  ).then(() => noteStoredChoice(id, options.modelChoice.chosenModelId ?? ''));

  const context = label === undefined ? earlier.slice(-CONTEXT_MESSAGES).map(toModelMessage) : [];
  const run = runChatStream(options.aiService, {
    sessionId: id,
    assistantMessageId,
    messages: [...context, { role: 'user', content: text }],
    config,
    context: {
      activeSkillId: options.activeSkillId ?? undefined,
      docRefs,
      imageRefs,
      selectedTools: toolNames,
      projectId: getRow(id)?.projectId,
    },
  });
  const finish = async () => {
    await run;
    void saved.then(() => showStored(id));
  };
  return { answered: finish() };
}

/** Shows a queued message that the main process has just sent, and its answer. */
export async function followQueuedSend(
  aiService: AIService,
  { item, assistantMessageId, chosenModelId }: QueuedSendStart,
): Promise<void> {
  const turn = { sessionId: item.conversationId, assistantMessageId };
  if (chosenModelId !== undefined) {
    changeConversation(turn.sessionId, { chosenModelId });
    noteStoredChoice(turn.sessionId, chosenModelId);
  }
  if (getConversation(turn.sessionId)) {
    showQuestion(turn.sessionId, assistantMessageId, item);
    await runChatStream(aiService, turn);
  } else {
    // Its messages are loaded when the conversation is opened.
    let failure: unknown;
    const outcome = await aiService.streamChat(turn, { onError: (error) => (failure = error) });
    if (outcome === 'failed') await keepFailure(turn, failure);
  }
  await showStored(turn.sessionId);
}

/** Adds a message of the person, and the empty one that will hold its answer. */
function showQuestion(
  id: string,
  assistantMessageId: string,
  { text, docRefs, imageRefs, label }: Pick<Outgoing, 'text' | 'docRefs' | 'imageRefs' | 'label'>,
): ChatMessage {
  const createdAt = Date.now();
  const question: ChatMessage = {
    id: crypto.randomUUID(),
    role: 'user',
    parts: [...partsOfSentFiles({ images: imageRefs, files: docRefs }), { type: 'text', text }],
    createdAt,
    ...(label !== undefined && { isMeta: true }),
  };
  const answer: ChatMessage = { id: assistantMessageId, role: 'assistant', parts: [], createdAt };
  changeConversation(id, ({ messages }) => ({
    messages: [...messages, question, answer],
    status: 'submitted',
  }));
  listFirst(id);
  return question;
}

const toModelMessage = ({ role, parts }: ChatMessage): ModelMessage => ({
  role,
  content: parts.map((part) => (part.type === 'text' ? part.text : '')).join(''),
});

/** Optimistic update: lists a conversation with its first message, long before the service can. */
function addOptimisticRow(id: string, folderId: string | null, { text, label }: Outgoing): void {
  const known = getConversation(id)?.title;
  const title = known && !isPlaceholderTitle(known) ? known : (label ?? PENDING_CONVERSATION_TITLE);
  addOptimisticConversation({
    isPinned: false,
    isArchived: false,
    hasCustomTitle: false,
    folderId,
    ...getRow(id),
    id,
    title,
    updatedAt: Date.now(),
    messageCount: 0,
    preview: startOf(label ?? text, 100),
  });
  changeConversation(id, { title });
  if (title === PENDING_CONVERSATION_TITLE) void startConversationTitleGeneration(id, text);
  if (folderId !== null) {
    window.api
      .conversationMoveToFolder(id, folderId)
      .catch((error: unknown) => logger.error('failed to file the conversation:', error));
  }
}

/**
 * Saves what only the window knows. The engine stores the messages itself; the title is used only if nobody has named
 * the conversation yet.
 */
async function saveConversation(id: string, title: string, modelChoice: ModelChoice): Promise<void> {
  const now = Date.now();
  const news = { id, title, messages: [], createdAt: now, updatedAt: now, ...modelChoice };
  await window.api
    .conversationSave(news)
    .catch((error: unknown) => logger.error('failed to save the conversation:', error));
}

/** Shows the list and the title as they are stored after an answer. */
async function showStored(id: string): Promise<void> {
  clearOptimisticConversation(id);
  await loadConversations();
  const stored = getRow(id);
  if (stored) changeConversation(id, { title: stored.title });
}
