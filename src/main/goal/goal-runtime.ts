import type { Agent } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import type { Message } from '../../platform/llm';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Goal } from '../../shared/types/goals';
import { isRecord } from '../../shared/values';
import { log } from '../logging/logger';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { getGoalSettings } from '../settings/config-store';
import type { GoalJudgeVerdict, RecentTurn } from '../subagent/goal-judge';
import { buildContinuePrompt, callGoalJudge } from './goal-service';

const logger = log.scope('goal');

/** How many messages of the agent the judge reads. */
const RECENT_TURNS = 4;

/** The run whose agent is to go on. */
export interface GoalRun {
  agent: Pick<Agent, 'state' | 'prompt'>;
  session: MarigroveSessionManager;
  sender: EventSink;
  providerId: string;
  /** The endpoint's own name of the run's model. */
  modelName: string;
  /** Fires when the person stops the run. */
  signal: AbortSignal;
  /**
   * Asked before each further prompt. After a turn that was cut short for its size, it compacts the session and puts the
   * rebuilt context into the agent. False ends the goal's run; what it throws fails the whole run.
   */
  makeRoom: () => Promise<boolean>;
}

/**
 * Lets the agent go on by itself after its answer to the person, turn by turn, while the conversation has an active goal.
 * A judge looks at each turn. Whatever the person does to the goal meanwhile holds, and ends this.
 */
export async function pursueGoal(run: GoalRun): Promise<void> {
  const { agent, session, sender, signal, makeRoom } = run;
  const goal = session.getLastSessionMeta()?.goal;
  if (!goal || !getGoalSettings().enabled) return;

  const stillWanted = (): Goal | undefined => {
    const stored = session.getLastSessionMeta()?.goal;
    const isOver = signal.aborted || sender.isDestroyed() || stored?.id !== goal.id;
    return !isOver && stored?.status === 'active' ? stored : undefined;
  };

  let failure: string | undefined;
  for (let rounds = maxContinueRounds(goal); rounds > 0 && stillWanted(); rounds--) {
    const verdict = await judge(run, goal);

    // From here to the writing nothing may wait: a change by the person would be lost.
    const current = stillWanted();
    if (!current) break;
    const next = afterTurn(current, verdict, extractLastUsageTotalTokens(agent.state.messages));
    session.appendSessionMeta({ goal: next });
    sender.send(IPC_CHANNELS.GOAL_UPDATED, { ...next, sessionId: session.getSessionId() });
    if (next.status === 'done') return;
    if (next.status !== 'active') break;

    if (!(await makeRoom()) || !stillWanted()) break;
    await agent.prompt(buildContinuePrompt(next));
    const failedBefore = failure !== undefined;
    failure = failureOf(agent.state.messages);
    if (failure && failedBefore) break; // once may be chance, and the next turn makes up for it
  }
  if (failure && !signal.aborted) throw new Error(failure);
}

/** The most prompts that one request may lead to, for goals that know no other end. */
const maxContinueRounds = ({ turnBudget }: Goal): number =>
  turnBudget > 0 ? Math.max(100, 2 * turnBudget) : 200;

async function judge(
  { agent, providerId, modelName, signal }: GoalRun,
  goal: Goal,
): Promise<GoalJudgeVerdict | undefined> {
  if (!getGoalSettings().judgeEnabled) return undefined;
  const recentTurns = collectRecentTurns(agent.state.messages);
  try {
    return await callGoalJudge(goal, recentTurns, { providerId, modelName }, signal);
  } catch (error) {
    if (!signal.aborted) logger.warn('The judge gave no verdict:', error);
    return undefined;
  }
}

/** Books one turn. Without a verdict nobody knows how the work stands, so the goal pauses. */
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

function exhaustedBudget({ turnBudget, turnsUsed, tokenBudget, tokensUsed }: Goal): Goal['pausedReason'] {
  if (tokenBudget > 0 && tokensUsed >= tokenBudget) return 'token_budget';
  return turnBudget > 0 && turnsUsed >= turnBudget ? 'turn_budget' : undefined;
}

/** The newest of what the agent wrote and its tools answered, oldest first. */
export const collectRecentTurns = (messages: readonly Message[], count = RECENT_TURNS): RecentTurn[] =>
  messages
    .filter(({ role }) => role !== 'user')
    .slice(-count)
    .map(({ role, content }) => ({ role, content: contentAsText(content) }));

function contentAsText(content: Message['content']): string {
  if (typeof content === 'string') return content;
  if (content.every((block) => block.type === 'text')) return content.map(({ text }) => text).join('');
  return JSON.stringify(content, (key, value: unknown) => {
    if (key === 'sealed') return undefined; // of use to the endpoint alone
    return isRecord(value) && value.type === 'image' ? '[image]' : value; // megabytes of letters otherwise
  });
}

/** What the last call of the model counted, its whole prompt included. */
export function extractLastUsageTotalTokens(messages: readonly Message[]): number {
  const counted = messages.findLast((message) => message.role === 'assistant' && message.usage);
  if (counted?.role !== 'assistant' || !counted.usage) return 0;
  const { totalTokens, input, output } = counted.usage;
  return totalTokens || input + output;
}

/** Why the last answer failed; nothing for one that was whole or stopped. */
export function failureOf(messages: readonly Message[]): string | undefined {
  const last = messages.findLast((message) => message.role === 'assistant');
  return last?.role === 'assistant' && last.stopReason === 'error' ? last.errorMessage : undefined;
}
