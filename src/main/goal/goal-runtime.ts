import type { Agent } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import type { Message } from '../../platform/llm';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Goal } from '../../shared/types/goals';
import { isRecord } from '../../shared/values';
import { log } from '../logging/logger';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { getGoalSettings } from '../settings/config-store';
import type { GoalJudgeVerdict, RecentTurn } from '../subagent/judge-verdict';
import { parseGoalCommand } from './goal-command';
import { buildContinuePrompt, callGoalJudge } from './goal-service';
import { exhaustedBudget } from './goal-state';

const logger = log.scope('goal');

/** How many messages of the agent the judge reads. */
const RECENT_TURNS = 4;
/** How many messages of the person the judge reads. */
const USER_WORDS = 10;

/** The agent run that continues until the goal is reached. */
export interface GoalRun {
  agent: Pick<Agent, 'state' | 'prompt'>;
  session: MarigroveSessionManager;
  sender: EventSink;
  providerId: string;
  /** The endpoint's own name of the run's model. */
  modelName: string;
  /** Fires when the person stops the run. */
  signal: AbortSignal;
  /** Tokens of all model calls of the run so far, including those of its sub-agents. */
  countTokens: () => number;
  /** Whether a message of the person waits for the end of the run. */
  isAwaited: () => boolean;
}

/**
 * Loop that prompts the agent again after its answer, while the conversation has an active goal. After each turn a
 * judge decides whether the goal is reached. A change of the goal by the person takes precedence, and ends the loop. So
 * does a message that waits: its own run answers it, and then goes on with the goal.
 */
export async function pursueGoal(run: GoalRun): Promise<void> {
  const { agent, session, sender, signal, countTokens, isAwaited } = run;
  const goal = session.getLastSessionMeta()?.goal;
  if (!goal || !getGoalSettings().enabled) return;

  const getActiveGoal = (): Goal | undefined => {
    const stored = session.getLastSessionMeta()?.goal;
    const isOver =
      signal.aborted || sender.isDestroyed() || stored?.id !== goal.id || !getGoalSettings().enabled;
    return !isOver && stored?.status === 'active' ? stored : undefined;
  };

  let failure: string | undefined;
  let bookedTokens = 0;
  for (let rounds = maxContinueRounds(goal); rounds > 0 && getActiveGoal(); rounds--) {
    const verdict = await judge(run, goal);

    // Race condition: no `await` between reading and writing the goal, or a change by the person would be lost.
    const current = getActiveGoal();
    if (!current) break;
    const tokens = countTokens();
    const next = afterTurn(current, verdict, tokens - bookedTokens);
    bookedTokens = tokens;
    session.appendSessionMeta({ goal: next });
    sender.send(IPC_CHANNELS.GOAL_UPDATED, { ...next, sessionId: session.getSessionId() });
    if (next.status === 'done') return;
    if (next.status !== 'active') break;

    if (isAwaited()) return; // also after a failed turn, which the waiting message retries
    await agent.prompt(buildContinuePrompt(next));
    const failedBefore = failure !== undefined;
    failure = failureOf(agent.state.messages);
    if (failure && failedBefore) break; // a single failure is retried by the next turn
  }
  if (failure && !signal.aborted) throw new Error(failure);
}

export const isPursuingGoal = (session: MarigroveSessionManager | undefined): boolean =>
  session?.getLastSessionMeta()?.goal?.status === 'active' && getGoalSettings().enabled;

/** Limits the prompts of one run, so that goals without budgets end too. */
const maxContinueRounds = ({ turnBudget }: Goal): number =>
  turnBudget > 0 ? Math.max(100, 2 * turnBudget) : 200;

async function judge(
  { agent, session, providerId, modelName, signal }: GoalRun,
  goal: Goal,
): Promise<GoalJudgeVerdict | undefined> {
  if (!getGoalSettings().judgeEnabled) return undefined;
  const work = {
    recentTurns: collectRecentTurns(agent.state.messages),
    userWords: collectUserWords(session, goal),
  };
  try {
    return await callGoalJudge(goal, work, { providerId, modelName }, signal);
  } catch (error) {
    if (!signal.aborted) logger.warn('The judge gave no verdict:', error);
    return undefined;
  }
}

/** Updates the goal's counters and status after a turn. Without a verdict its progress is unknown, so it pauses. */
export function afterTurn(goal: Goal, verdict: GoalJudgeVerdict | undefined, turnTokens: number): Goal {
  const next: Goal = {
    ...goal,
    turnsUsed: goal.turnsUsed + 1,
    tokensUsed: goal.tokensUsed + turnTokens,
    updatedAt: Date.now(),
    consecutiveJudgeFailures: verdict ? 0 : goal.consecutiveJudgeFailures + 1,
  };
  if (verdict?.verdict === 'done') return { ...next, status: 'done', doneSummary: verdict.reason };
  const pausedReason = verdict ? exhaustedBudget(next) : 'judge_failed';
  return pausedReason ? { ...next, status: 'paused', pausedReason } : next;
}

/** The latest agent messages and tool results, oldest first. */
export const collectRecentTurns = (messages: readonly Message[], count = RECENT_TURNS): RecentTurn[] =>
  messages
    .filter(({ role }) => role !== 'user')
    .slice(-count)
    .map(({ role, content }) => ({ role, content: contentAsText(content) }));

/** What the person has said since the goal was set or resumed: "That is enough" ends it. */
export const collectUserWords = (
  session: Pick<MarigroveSessionManager, 'getMessages'>,
  { createdAt, resumedAt = createdAt }: Goal,
): string[] =>
  session
    .getMessages()
    .filter(({ role, timestamp }) => role === 'user' && timestamp >= resumedAt)
    .map(({ content }) => parseGoalCommand(content).remainingMessage)
    .filter(Boolean)
    .slice(-USER_WORDS);

function contentAsText(content: Message['content']): string {
  if (typeof content === 'string') return content;
  if (content.every((block) => block.type === 'text')) return content.map(({ text }) => text).join('');
  return JSON.stringify(content, (key, value: unknown) => {
    if (key === 'sealed') return undefined; // only meaningful to the endpoint
    return isRecord(value) && value.type === 'image' ? '[image]' : value; // its base64 data may be megabytes long
  });
}

/** The error of the last answer; undefined when it was complete or stopped. */
export function failureOf(messages: readonly Message[]): string | undefined {
  const last = messages.findLast((message) => message.role === 'assistant');
  return last?.role === 'assistant' && last.stopReason === 'error' ? last.errorMessage : undefined;
}
