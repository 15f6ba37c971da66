/*
 * Streams one answer from the AI service into its message and settles the conversation when the
 * run ends. The parts grow in a local variable: each event makes a new list, which is then written
 * to the store under the conversation's id. While a run is pending its id is registered there,
 * which keeps the conversation open; at the end the id is removed, and the conversation is closed
 * or reloaded if need be. Failures become error parts, and `keepFailure` does the same for runs
 * whose conversation was not open.
 */
import { flushSync } from 'react-dom';

import { AI_ERRORS } from '../../../../shared/ai-errors';
import { appendReasoningDelta, appendTextDelta } from '../../../../shared/answer-parts';
import type { ChatMessage, ClassifiedAIError, MessagePart } from '../../../../shared/types/messages';
import { isRecord } from '../../../../shared/values';
import { opensOutside } from '../../lib/open-outside';
import type { AIService, ChatTurn, StartedTurn } from '../../services/AIService';
import {
  applyBashOutput,
  applyEmptyStreamError,
  applyStreamError,
  applyTaskCompleted,
  applyToolCall,
  applyToolResult,
  type ToolResultEffects,
} from './chat-message-reducer';
import {
  changeConversation,
  closeIfUnused,
  getConversation,
  getShownId,
  openConversation,
} from './open-conversations';
import { readConversation, reloadConversation } from './switch-conversation';
import { showTitle } from './useConversationList';
import { openFilePreview, setPreviewRefreshTrigger } from './useFilePreviewState';

/**
 * Runs one turn and streams the answer into its message, whichever conversation is on screen. Resolves with the parts
 * of the answer when the run has ended; an error is one of them.
 */
export async function runChatStream(
  aiService: AIService,
  turn: ChatTurn | StartedTurn,
): Promise<MessagePart[]> {
  const { sessionId, assistantMessageId } = turn;
  let parts: MessagePart[] = [];

  const show = (changed: MessagePart[]) => {
    // An unchanged list is the same array, so events without effect cause no update of the store.
    if (changed === parts) return;
    parts = changed;
    changeConversation(sessionId, ({ messages, status }) => {
      // The status belongs to the newest message: late chunks of a stopped answer must not change it.
      const begins = status === 'submitted' && messages.at(-1)?.id === assistantMessageId;
      return {
        messages: withParts(messages, assistantMessageId, parts),
        status: begins ? 'streaming' : status,
      };
    });
  };

  // Registered before the stream starts: a conversation without pending runs would be closed as
  // soon as the person switches to another one.
  changeConversation(sessionId, ({ pendingRuns }) => ({ pendingRuns: [...pendingRuns, assistantMessageId] }));
  const outcome = await aiService.streamChat(turn, {
    onDelta: (chunk) => show(appendTextDelta(parts, chunk)),
    onReasoning: (chunk) => show(appendReasoningDelta(parts, chunk)),
    // Rendered synchronously, because the next event may be a question about this call.
    onToolCall: (event) => flushSync(() => show(applyToolCall(parts, event))),
    onToolResult(event) {
      // Effects are applied apart from the parts, because they touch the canvas, the title and the
      // preview rather than the message.
      const answered = applyToolResult(parts, event, sessionId);
      applyEffects(answered.effects, sessionId);
      show(answered.parts);
    },
    onBashOutput: (event) => show(applyBashOutput(parts, event)),
    onTaskCompleted: (event) => show(applyTaskCompleted(parts, event)),
    onError: (error) => show(applyStreamError(parts, classify(error))),
  });
  // Only a run that is done needs this error. With any other outcome an answer without parts is
  // removed below.
  if (outcome === 'done' && parts.length === 0) show(applyEmptyStreamError(parts));

  const hasFailed = parts.at(-1)?.type === 'error';
  // `pendingRuns` still contains this run here, so a length above 1 means that another one goes on
  // and keeps the status. With ["a", "b"], the end of "a" leaves ["b"] and the status as it was.
  changeConversation(sessionId, ({ pendingRuns, status, messages }) => ({
    pendingRuns: pendingRuns.filter((id) => id !== assistantMessageId),
    status: pendingRuns.length > 1 ? status : hasFailed ? 'error' : 'ready',
    messages: parts.length > 0 ? messages : messages.filter(({ id }) => id !== assistantMessageId),
  }));
  // A failed conversation is neither closed nor reloaded, since both would lose the error.
  if (hasFailed) return parts;
  closeIfUnused(sessionId);
  // Read again after closing: a conversation that has just been closed yields undefined and is not
  // reloaded. With several runs, the last one to end does the reload.
  const { isBehind, pendingRuns } = getConversation(sessionId) ?? {};
  if (isBehind && pendingRuns?.length === 0) void reloadConversation(sessionId);
  return parts;
}

/** Opens the conversation of an answer that has failed unseen, because the error is stored nowhere else. */
export async function keepFailure(
  { sessionId, assistantMessageId }: StartedTurn,
  error: unknown,
): Promise<void> {
  const stored = getConversation(sessionId) ? null : await readConversation(sessionId);
  // Checked a second time, because the conversation may have been opened during the read; opening
  // it again would overwrite its messages and pending runs. If nothing could be read, the change
  // below has no effect.
  if (stored && !getConversation(sessionId)) {
    openConversation(sessionId, { title: stored.title, messages: stored.messages });
  }
  changeConversation(sessionId, ({ messages }) => {
    const parts = messages.find(({ id }) => id === assistantMessageId)?.parts ?? [];
    // The error may already be on screen; an empty change keeps it from being added twice.
    if (parts.at(-1)?.type === 'error') return {};
    const failed = applyStreamError(parts, classify(error));
    return { messages: withParts(messages, assistantMessageId, failed), status: 'error' };
  });
}

/** Adds the message again if it is missing, because the list may have been reloaded since. */
function withParts(messages: ChatMessage[], id: string, parts: MessagePart[]): ChatMessage[] {
  // When nothing is found the index is -1, `messages[-1]` is undefined, and the answer is
  // appended. `with` copies the list, so the array in the store is not modified.
  const index = messages.findLastIndex((message) => message.id === id);
  const message = messages[index];
  return message
    ? messages.with(index, { ...message, parts })
    : [...messages, { id, role: 'assistant', parts, createdAt: Date.now() }];
}

/**
 * Canvas and title change for the conversation of the run, even off screen. The canvas is opened
 * before its counter is raised, and the counter builds on the latest stored value.
 */
function applyEffects(effects: ToolResultEffects, sessionId: string): void {
  const { openCanvas, refreshCanvas, refreshFilePreview, updateTitle } = effects;
  if (openCanvas) changeConversation(sessionId, { activeCanvas: openCanvas });
  if (refreshCanvas) {
    changeConversation(sessionId, ({ canvasRefreshTrigger }) => ({
      canvasRefreshTrigger: canvasRefreshTrigger + 1,
    }));
  }
  if (updateTitle) showTitle(sessionId, updateTitle);
  if (sessionId !== getShownId()) return; // the preview belongs to the conversation on screen
  // Files that open outside are not put into the preview, but a refresh that was asked for still
  // happens.
  if (effects.openFilePreview && !opensOutside(effects.openFilePreview))
    openFilePreview(effects.openFilePreview);
  if (refreshFilePreview) setPreviewRefreshTrigger((count) => count + 1);
}

/**
 * An error that is already classified passes unchanged. Anything else becomes "unknown" with its
 * text in `raw`: `new Error('x')` gives "Error: x".
 */
const classify = (error: unknown): ClassifiedAIError =>
  isClassified(error)
    ? error
    : {
        category: 'unknown',
        message: AI_ERRORS.unknown.message.zh,
        hint: AI_ERRORS.unknown.hint.zh,
        raw: String(error),
      };

/**
 * Looks only for the key `category`; its value and the other fields are not checked.
 */
const isClassified = (error: unknown): error is ClassifiedAIError => isRecord(error) && 'category' in error;
