import type { ChatMessage, ToolCallPart } from '../../../../shared/types/messages';
import type {
  QueueUpdatePayload,
  SnapshotUpdatePayload,
  StreamErrorPayload,
} from '../../../../shared/types/stream-events';
import { applyStreamError, applyTaskCompletedToMessages, changeAnswers } from './chat-message-reducer';
import { mergeSnapshotMessage, shouldApplyConversationSnapshot, statusOfRun } from './conversation-snapshot';
import { changeAllMessages, changeConversation, getConversation, getShownId } from './open-conversations';
import { reloadConversation } from './switch-conversation';
import { loadConversations } from './useConversationList';
import { openWebPreview } from './useFilePreviewState';
import { useTokenStore } from './useTokenStore';

/** Subscribes to events of runs that this window did not start. The returned function unsubscribes. */
export function followSessionEvents(onSteer: (steer: QueueUpdatePayload) => void): () => void {
  const { api } = window;
  const subscriptions = [
    api.onConversationSnapshotUpdate(showSnapshot),
    api.onAIStreamError(showFailure),
    api.onTaskCompleted((event) => {
      changeAllMessages((messages) => applyTaskCompletedToMessages(messages, event));
    }),
    api.onAIHilRequest(({ callId, conversationId }) => openQuestion(callId, conversationId ?? getShownId())),
    api.onSessionQueueUpdate(onSteer),
    api.onWebviewOpenUrl(openWebPreview),
    api.onTokenUsage(({ sessionId = getShownId(), used, total }) => {
      if (sessionId === getShownId()) useTokenStore.getState().setTokenUsage(used, total);
    }),
  ];
  return () => subscriptions.forEach((unsubscribe) => unsubscribe());
}

function showSnapshot({ sessionId, message, status }: SnapshotUpdatePayload): void {
  const { pendingRuns = [] } = getConversation(sessionId) ?? {};
  const hasOwnRun = pendingRuns.length > 0;
  if (hasOwnRun && message.role === 'assistant' && !pendingRuns.includes(message.id)) {
    changeConversation(sessionId, { isBehind: true });
  }
  // A chat app or a schedule may have created the conversation, and every question moves it up in the list.
  if (!hasOwnRun && (message.role === 'user' || status === 'done')) void loadConversations();
  if (!shouldApplyConversationSnapshot(sessionId, getShownId(), hasOwnRun)) return;
  if (status === 'done') {
    changeConversation(sessionId, { status: 'ready' });
    void reloadConversation(sessionId); // with all that the run has stored
    return;
  }
  changeConversation(sessionId, ({ messages }) => {
    const merged = mergeSnapshotMessage(messages, message);
    return { messages: merged, status: status === 'error' ? 'error' : statusOfRun(merged) };
  });
}

/** For a run that this window started before its page was reloaded. Pending runs show their errors themselves. */
function showFailure({ sessionId = '', assistantMessageId, error }: StreamErrorPayload): void {
  if (getConversation(sessionId)?.pendingRuns.length !== 0) return;
  changeConversation(sessionId, ({ messages }) => ({
    messages: messages.map((message) =>
      message.id === assistantMessageId
        ? { ...message, parts: applyStreamError(message.parts, error) }
        : message,
    ),
  }));
}

function openQuestion(callId: string, conversationId: string | null): void {
  if (conversationId === null) return;
  changeConversation(conversationId, ({ messages }) => ({
    messages: changeQuestion(messages, findQuestion(messages, callId), { status: 'calling' }),
  }));
}

/** Fills the answer into the card of its question, in whichever conversation that was asked. */
export function showAnswer(callId: string, result: string): void {
  changeAllMessages((messages) => {
    const question = findQuestion(messages, callId);
    return question?.status === 'calling'
      ? changeQuestion(messages, question, { status: 'done', result })
      : messages;
  });
}

/** The newest one: some endpoints number their calls anew, so that older ones have the same id. */
export const findQuestion = (messages: ChatMessage[], callId: string): ToolCallPart | undefined =>
  messages
    .flatMap(({ parts }) => parts)
    .filter((part) => part.type === 'tool_call')
    .findLast((part) => part.name === 'ask_user' && part.callId === callId);

const changeQuestion = (
  messages: ChatMessage[],
  question: ToolCallPart | undefined,
  change: Partial<ToolCallPart>,
): ChatMessage[] =>
  changeAnswers(messages, (parts) =>
    question && parts.includes(question)
      ? parts.map((part) => (part === question ? { ...question, ...change, hil: true } : part))
      : parts,
  );
