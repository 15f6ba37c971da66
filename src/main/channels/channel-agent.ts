import { FAILURES, errorOf, isFailure } from '../../shared/failures';
import type { Goal } from '../../shared/types/goals';
import type { ChannelPlatform } from '../../shared/types/im-channels';
import type { ModelConfig } from '../../shared/types/settings';
import { messageOf } from '../../shared/values';
import { getToolCatalog } from '../ai-tools/agent-tools';
import { answerUnattended } from '../ai/answer-unattended';
import { isPursuingGoal } from '../goal/goal-runtime';
import { whyUnfinished } from '../goal/paused-goal';
import { log } from '../logging/logger';
import { chooseChatModel } from '../model/choose-model';
import { activeChatRuns } from '../sessions/active-chat-runs';
import { openConversation } from '../sessions/open-sessions';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { getDefaultModelId } from '../settings/config-store';
import { inWindowLanguage, type Sentence } from '../settings/window-language';
import { getVaultPath } from '../vault/current-vault';
import { isQuitting } from '../window/close-to-tray';
import { AnswerInterrupted, AnswerPostponed, type AIResponder, type ResponderInput } from './ai-bridge';
import { findOrCreateChannelSession, forgetChannelSession } from './channel-conversation';
import { buildChannelOutputGuide } from './channel-output-guide';
import { describeMessage } from './describe-message';
import { failureNotice, withoutSecrets } from './failure-notice';
import { INTERRUPTED } from './interrupted';
import { noticeAfter, parseChoices } from './message-format';

const logger = log.scope('channels');

/** These tools wait for an answer in the window, which a run for a chat would never get. */
const CHANNEL_DISABLED_TOOLS = ['ask_user', 'set_project'];

/** Timeout, because an endless run would block the queue of its chat for ever. */
const TIME_LIMIT_HOURS = 2;

export const buildChannelToolWhitelist = (): string[] =>
  getToolCatalog()
    .filter(({ name, isAvailable }) => isAvailable && !CHANNEL_DISABLED_TOOLS.includes(name))
    .map(({ name }) => name);

export function buildChannelConfig(
  modelId?: string,
): Pick<ModelConfig, 'providerId' | 'modelId' | 'contextWindow' | 'supportsVision'> {
  const model = chooseChatModel(modelId);
  if (!model) throw errorOf(FAILURES.noModel);
  const { providerId, contextWindow, supportsVision } = model;
  return { providerId, modelId: model.modelId, contextWindow, supportsVision };
}

interface ChannelRun {
  signal?: AbortSignal;
  onQuestionStored?: () => Promise<void>;
  /** Called when the agent goes on with a goal after its answer, with what the chat is to be told at its end, if anything. */
  onGoalPursued?: (end: Promise<string>) => void;
}

/**
 * Runs the agent on one message of a chat. Resolves when that is answered, though the agent may then go on with a goal.
 * Rejects when it fails, also when it was given up after the time limit.
 */
export async function runAgentChatForChannel(
  sessionId: string,
  prompt: string,
  modelId: string | undefined,
  onTextDelta: (delta: string) => void,
  platform: ChannelPlatform,
  { signal, onQuestionStored, onGoalPursued }: ChannelRun = {},
): Promise<'answered' | 'stopped'> {
  const vaultPath = getVaultPath();
  if (!vaultPath) throw errorOf(FAILURES.noVault);
  const session = await openConversation(sessionId, vaultPath);
  logger.info(`[channel-chat] runAgentChat sessionId=${sessionId}`);
  const answer = separateTurns(onTextDelta);
  let isAnswered = false;
  let pursuedGoal: Goal | undefined;
  /** Of the goal. */
  let lastTurn = { turn: 0, text: '' };
  let markAnswered = () => {};
  const answered = new Promise<'answered'>((resolve) => {
    markAnswered = () => {
      isAnswered = true;
      if (isPursuingGoal(session)) pursuedGoal = session.getLastSessionMeta()?.goal;
      resolve('answered');
    };
  });
  const work = answerUnattended({
    session,
    text: prompt,
    config: buildChannelConfig(modelId),
    extraContext: buildChannelOutputGuide(platform),
    tools: buildChannelToolWhitelist(),
    onTextDelta(delta, turn) {
      if (!isAnswered) return answer(delta, turn);
      if (turn !== lastTurn.turn && delta.trim()) lastTurn = { turn, text: '' };
      lastTurn.text += delta;
    },
    onQuestionStored,
    onAnswered: markAnswered,
    willReturn: isQuitting,
    timeLimitMs: TIME_LIMIT_HOURS * 60 * 60 * 1000,
    signal,
  });
  const run = work.then((outcome) => {
    if (outcome === 'timed-out') throw errorOf(FAILURES.answerTimedOut, { n: TIME_LIMIT_HOURS });
    return outcome;
  });
  run.catch((error: unknown) => isAnswered && logger.error('[channel-chat] after the answer:', error));
  const outcome = await Promise.race([run, answered]);
  if (!pursuedGoal) return outcome;

  const endOfGoal = async (): Promise<string> => {
    const failure = await run.then(() => undefined, failureNotice);
    const { id, status } = session.getLastSessionMeta()?.goal ?? {};
    if (id !== pursuedGoal?.id) return ''; // the desk has set a goal of its own, which is not for the chat
    const isAsked = activeChatRuns.isActive(sessionId) || activeChatRuns.hasQueuedMessage(sessionId);
    if (isPursuingGoal(session) && isAsked) return ''; // that question goes on with it, and is told the end
    const notice = failure ?? noticeAtEnd(session);
    if (notice) return lastTurn.text + noticeAfter(lastTurn.text, notice);
    return status === 'done' ? lastTurn.text : ''; // else a person has stopped it
  };
  onGoalPursued?.(endOfGoal());
  return outcome;
}

/** Why nobody works on the goal any more; undefined when it is reached or a person has stopped it. */
function noticeAtEnd(session: MarigroveSessionManager): string | undefined {
  if (isPursuingGoal(session)) return INTERRUPTED;
  const unfinished = whyUnfinished(session);
  return unfinished && `⏸️ ${inWindowLanguage(unfinished)}`;
}

/** Puts a blank line between the texts of two turns; otherwise a code block that opens the second is not seen as one. */
function separateTurns(onTextDelta: (delta: string) => void) {
  let lineBreaks = 2;
  const append = (text: string) => {
    lineBreaks = /^\n*$/.test(text) ? lineBreaks + text.length : (/\n*$/.exec(text)?.[0].length ?? 0);
    onTextDelta(text);
  };
  let current = 0;
  return (delta: string, turn: number) => {
    if (!delta) return;
    if (turn !== current && lineBreaks < 2) append('\n'.repeat(2 - lineBreaks));
    current = turn;
    append(delta);
  };
}

/** Some models end their work with a tool call. Without a reply, the chat would wait for one. */
const NO_WORDS: Sentence = {
  en: 'The model has finished without an answer in words.',
  zh: '模型已完成，但没有文字回复。',
};

/** Answers chats with the agent, until the signal says that the vault is being closed. */
export function createChannelAgentResponder(closing?: AbortSignal): AIResponder {
  const findConversation = async ({ platform, chatId, userName, threadId }: ResponderInput) => {
    if (closing?.aborted) throw isQuitting() ? new AnswerPostponed() : new AnswerInterrupted(INTERRUPTED);
    return findOrCreateChannelSession(platform, chatId, userName, threadId);
  };

  const run = async (
    input: ResponderInput,
    append: (delta: string) => void,
    more: Pick<ChannelRun, 'onQuestionStored' | 'onGoalPursued'>,
  ) => {
    const prompt = describeMessage(input);
    const options = { signal: closing, ...more };
    const runIn = (id: string) =>
      runAgentChatForChannel(id, prompt, getDefaultModelId(), append, input.platform, options);
    const sessionId = input.sessionId ?? (await findConversation(input));
    try {
      return await runIn(sessionId);
    } catch (error) {
      if (closing?.aborted || !isFailure(error, FAILURES.sessionGone)) throw error;
      forgetChannelSession(sessionId); // somebody has deleted it in the window
      return runIn(await findConversation(input));
    }
  };

  return {
    /** When it fails, e.g. because the vault's disk is away, `respond` meets the failure again and tells the chat. */
    findConversation: (input) =>
      findConversation(input).catch((error: unknown) => {
        if (closing?.aborted || !getVaultPath()) throw error;
        return undefined;
      }),
    async respond(input, onDelta, onBegun, onGoalPursued) {
      let reply = '';
      let hasBegun = false;
      const begin = async () => {
        hasBegun = true;
        await onBegun?.();
      };
      const append = (delta: string) => {
        reply += delta;
        onDelta(delta);
      };
      const interrupted = () =>
        isQuitting() && !hasBegun
          ? new AnswerPostponed()
          : new AnswerInterrupted(reply + noticeAfter(reply, INTERRUPTED));
      if (closing?.aborted) throw interrupted();
      if (!getVaultPath()) throw errorOf(FAILURES.noVault);
      try {
        const outcome = await run(input, append, { onQuestionStored: begin, onGoalPursued });
        const { body, choices } = parseChoices(reply);
        const isBlank = body.trim() === '' && choices.length === 0;
        if (outcome === 'answered') return isBlank ? inWindowLanguage(NO_WORDS) : reply;
        // Stopped by the person in the window, the text so far is the reply.
        if (!closing?.aborted && !isBlank) return reply;
      } catch (error) {
        if (!closing?.aborted) {
          logger.error('[ai-responder] channel chat failed: ', withoutSecrets(messageOf(error)));
          append(noticeAfter(reply, failureNotice(error)));
          return reply;
        }
      }
      throw interrupted();
    },
  };
}
