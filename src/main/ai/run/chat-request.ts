/*
 * Runs one chat request from a window from start to finish. answerChatRequest takes its turn in
 * the session through runInSession and turns the outcome into the final event, while answer does
 * the work. It opens the conversation, lets obeyGoalCommand adjust the messages, and hands
 * runAgentChat a callback that builds the prompt and the context. When that run succeeds, the
 * exchange is offered to the memory before the final event goes out. If a step throws, the offer
 * is skipped and the error event is sent instead.
 */
import type { EventSink } from '../../../platform/desktop/types';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { ModelMessage, StreamChatRequest } from '../../../shared/types/chat';
import { withNeededTools } from '../../ai-tools/agent-tools';
import { takeLateNotices } from '../../bash/bash-session';
import { obeyGoalCommand } from '../../goal/obey-goal-command';
import { log } from '../../logging/logger';
import { notifyUserActive } from '../../memory/consolidation/dream-service';
import { pushExtractTurns } from '../../memory/consolidation/extract-buffer';
import { filterExtractInput } from '../../memory/consolidation/extract-service';
import { classifyFailure } from '../../model/error-classification';
import { type ActiveChatRun, runInSession } from '../../sessions/active-chat-runs';
import { openConversation } from '../../sessions/open-sessions';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { getVaultPath } from '../../vault/current-vault';
import { prepareImages } from '../context/images';
import { buildPerTurnContext } from '../context/per-turn-context';
import { buildRunPrompt } from '../context/run-prompt';
import { runAgentChat } from './agent-chat';

/** Answers a message that a person sent in a window. Its stream always ends with one final event. */
export function answerChatRequest(
  window: EventSink,
  request: StreamChatRequest,
  onQuestionStored?: () => void,
): Promise<void> {
  const { sessionId, assistantMessageId } = request;
  return runInSession(sessionId, async (run) => {
    try {
      await answer(window, request, run, onQuestionStored);
      window.send(IPC_CHANNELS.AI_STREAM_DONE, { sessionId, assistantMessageId });
    } catch (error) {
      // The error stops here and is not thrown again, so callers learn of a failure from this flag
      // and the event, not from a rejected promise.
      run.hasFailed = true;
      log.scope('ai-agent').error('error:', error);
      const failure = { sessionId, assistantMessageId, error: classifyFailure(error) };
      window.send(IPC_CHANNELS.AI_STREAM_ERROR, failure);
    }
    // Do not await anything after the final event: the window sends its next message at once.
  });
}

async function answer(
  sender: EventSink,
  request: StreamChatRequest,
  run: ActiveChatRun,
  onQuestionStored?: () => void,
): Promise<void> {
  const { sessionId, config, context = {}, assistantMessageId } = request;
  const { docRefs, imageRefs = [], selectedTools } = context;
  const { signal } = run;
  const vaultPath = getVaultPath();
  const askedAt = Date.now();
  // Without a session id or a vault the run goes on without a session: the messages of the request
  // are used as they came.
  const session = sessionId && vaultPath ? await openConversation(sessionId, vaultPath) : undefined;
  const messages = session ? await obeyGoalCommand(session, request.messages, signal) : request.messages;
  const userText = lastQuestion(messages);

  // The first step reports the question as stored, so runAgentChat has to store it before it calls
  // this.
  const prepare = async () => {
    onQuestionStored?.();
    const { supportsVision, contextWindow } = config;
    const { goal, projectId } = session?.getLastSessionMeta() ?? {};
    const systemPrompt = await buildRunPrompt(vaultPath, { goal });
    // Only an undefined project falls back to that of the session. Null is a choice of its own:
    // null in the request and "p1" in the session gives null, which `??` would turn into "p1".
    const turnContext = await buildPerTurnContext({
      vaultPath,
      session,
      projectId: context.projectId === undefined ? projectId : context.projectId,
      contextWindow,
      systemPrompt,
      docRefs,
      userText,
      imageRefs,
      supportsVision,
      signal,
    });
    // A model without vision gets no images here, but the references still go into the turn
    // context and into `sent`.
    const { images, notice } = await prepareImages(supportsVision ? imageRefs : []);
    const lateNotices = await takeLateNotices(session?.getSessionId());
    // Drops missing pieces so that they leave no blank paragraphs: "A", undefined and "B" become
    // "A\n\nB".
    const perTurnContext = [turnContext, notice, lateNotices].filter(Boolean).join('\n\n');
    return { systemPrompt, perTurnContext, images };
  };
  await runAgentChat({
    run,
    sender,
    session,
    messages,
    sent: { images: imageRefs, files: docRefs },
    prepare,
    config,
    selectedTools: withNeededTools(selectedTools),
    assistantMessageId,
  });
  offerToMemory(session, userText, askedAt);
}

const lastQuestion = (messages: readonly ModelMessage[]): string =>
  messages.findLast(({ role }) => role === 'user')?.content ?? '';

/**
 * Passes the last messages to the memory extraction. An answer counts as said with its question: "Forget that ..." is older than
 * the forgetting.
 */
function offerToMemory(session: MarigroveSessionManager | undefined, userText: string, saidAt: number): void {
  // The answer is complete by now. An error that got out of here would make answerChatRequest
  // report the whole run as failed.
  try {
    const said = filterExtractInput(session?.getMessages().slice(-2) ?? []);
    // Falls back to the bare question when there is no session or the filter leaves nothing. If
    // the question is empty too, nothing is pushed, but the user still counts as active.
    const turns = said.length === 0 && userText ? [{ role: 'user' as const, content: userText }] : said;
    const conversationId = session?.getSessionId();
    if (turns.length > 0) pushExtractTurns(turns.map((turn) => ({ ...turn, conversationId, saidAt })));
    notifyUserActive();
  } catch (error) {
    log.scope('memory').debug('extract buffer push failed', error);
  }
}
