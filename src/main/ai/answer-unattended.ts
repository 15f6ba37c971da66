import type { EventSink } from '../../platform/desktop/types';
import { FAILURES, errorOf } from '../../shared/failures';
import { isPursuingGoal } from '../goal/goal-runtime';
import { obeyGoalCommand } from '../goal/obey-goal-command';
import { whyUnfinished } from '../goal/paused-goal';
import { getMainWindow } from '../ipc/main-window';
import type { ModelSetting } from '../model/model-access';
import { activeChatRuns, runInSession, type ActiveChatRun } from '../sessions/active-chat-runs';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { buildContextText, describeMoment } from './context/prompt-assembly';
import { buildRunPrompt } from './context/run-prompt';
import { runAgentChat } from './run/agent-chat';
import type { TextDeltaListener } from './run/follow-agent';

export interface UnattendedRequest {
  /** The conversation gets the text, the work and the answer. */
  session: MarigroveSessionManager;
  text: string;
  config: ModelSetting;
  /** Limits the skills that the system prompt offers. */
  isSkillOffered?: (skillName: string) => boolean;
  /** Whether a text that opens with "/goal" sets a goal, which the run then pursues. */
  obeysGoalCommands?: boolean;
  /** Appended to the per-turn context, after date, vault and title. Never stored. */
  extraContext?: string;
  /** The only tools of the run; absent means all. Its sub-agents have all built-in tools. */
  tools?: readonly string[];
  /** Called with the text of every turn. */
  onTextDelta?: TextDeltaListener;
  /** Called when the conversation holds the text. The model gets it when this has ended. */
  onQuestionStored?: () => Promise<void>;
  /** Called when the text is answered. The run may then go on with the goal of the conversation. */
  onAnswered?: () => void;
  /** Whether a request that was stopped before its turn came will be made again. Then the conversation is not to hold it. */
  willReturn?: () => boolean;
  /** Timeout of the run. The time in the queue behind earlier runs of the conversation does not count. */
  timeLimitMs: number;
  /** With this, the run waits minutes for a model that does not answer for now, and says when that begins and ends. */
  onWaiting?: (isWaiting: boolean) => void;
  signal?: AbortSignal;
}

/** "stopped": by the person in the window, through `signal`, or because the vault was closed. */
export type UnattendedOutcome = 'answered' | 'stopped' | 'timed-out';

/**
 * The one way to run an agent unattended, for scheduled jobs and chat apps. Runs of one conversation are queued. The
 * main window shows the run like any other. Nobody is asked anything. Rejects when the model request fails or the answer is
 * empty.
 */
export async function answerUnattended(request: UnattendedRequest): Promise<UnattendedOutcome> {
  const { session, tools, timeLimitMs, signal } = request;
  // An empty selection means every tool to the chat engine.
  if (tools?.length === 0) throw errorOf(FAILURES.noTools);
  const window = getMainWindow();
  if (!window) throw new Error('No window is available for this run');

  const answer = async (run: ActiveChatRun): Promise<UnattendedOutcome> => {
    if ((signal?.aborted || run.signal.aborted) && request.willReturn?.()) return 'stopped';
    let hasTimedOut = false;
    const stop = () => run.abort();
    const timer = setTimeout(() => {
      hasTimedOut = true;
      stop();
    }, timeLimitMs);
    signal?.addEventListener('abort', stop);
    if (signal?.aborted) stop();
    try {
      await work(request, run, window);
    } finally {
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
    }
    if (hasTimedOut) return 'timed-out';
    return run.signal.aborted ? 'stopped' : 'answered';
  };
  const outcome = await runInSession(session.getSessionId(), answer, { isUnattended: true });
  return outcome === 'answered' && request.obeysGoalCommands ? outcomeOfGoal(request) : outcome;
}

/** Rejects when the goal has paused before it was reached. Somebody who asks in its conversation goes on with it. */
async function outcomeOfGoal({ session, signal }: UnattendedRequest): Promise<UnattendedOutcome> {
  if (isPursuingGoal(session)) await activeChatRuns.whenAtRest(session.getSessionId(), signal);
  const unfinished = whyUnfinished(session);
  if (unfinished) throw errorOf(unfinished);
  const { status = 'done', pausedReason } = session.getLastSessionMeta()?.goal ?? {};
  const isWithoutJudge = status === 'paused' && pausedReason === 'judge_failed';
  return status === 'done' || isWithoutJudge ? 'answered' : 'stopped';
}

async function work(request: UnattendedRequest, run: ActiveChatRun, sender: EventSink): Promise<void> {
  const { session, text, config, isSkillOffered: isOffered, obeysGoalCommands, extraContext } = request;
  const vaultPath = session.getVaultPath();
  const question = [{ role: 'user' as const, content: text }];
  const messages = obeysGoalCommands ? await obeyGoalCommand(session, question, run.signal) : question;

  const prepare = async () => {
    await request.onQuestionStored?.();
    const goal = obeysGoalCommands ? session.getLastSessionMeta()?.goal : undefined;
    const systemPrompt = await buildRunPrompt(vaultPath, { goal, isOffered });
    const context = buildContextText(describeMoment(vaultPath, session));
    return { systemPrompt, perTurnContext: [context, extraContext].filter(Boolean).join('\n\n') };
  };
  await runAgentChat({
    run,
    sender,
    session,
    messages,
    prepare,
    config,
    selectedTools: request.tools,
    onWaiting: request.onWaiting,
    onTextDelta: request.onTextDelta,
    onAnswered: request.onAnswered,
  });
}
