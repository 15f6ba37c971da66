/*
 * Sets, changes and reports the goal of a conversation, and builds the prompts and the judge's
 * request that go with it. The goal lives in the session's meta: a change reads the latest entry,
 * makes a new goal object and appends it, so the last entry counts. The window's requests come in
 * through the registered handlers and are answered with the goal, while changes from elsewhere are
 * sent to it by showInWindow. Which status may follow which is decided in goal-state.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Goal, GoalAction, GoalBudget } from '../../shared/types/goals';
import { handle } from '../ipc/handle';
import { sendToMainWindow } from '../ipc/main-window';
import { chooseProviderOf, contextWindowOf } from '../model/choose-model';
import { getOpenConversation, openConversation } from '../sessions/open-sessions';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { getGoalSettings, getModels, setConfig } from '../settings/config-store';
import { askForWindowLanguage } from '../settings/window-language';
import { runSubAgentInternal } from '../subagent/executor';
import { buildJudgePrompt, type GoalJudgeVerdict, type RecentTurn } from '../subagent/judge-verdict';
import { JUDGE_AGENT } from '../subagent/registry';
import { fitTexts } from '../tool-results/limit-tool-result';
import { getVaultPath } from '../vault/current-vault';
import { createGoal, resume, transition } from './goal-state';

const JUDGE_CONTEXT_WINDOW = 8000;

/**
 * The vault path is read at each call, so a request looks in the vault that is current at that
 * moment.
 */
export const getSm = (sessionId: string): Promise<MarigroveSessionManager> =>
  openConversation(sessionId, getVaultPath());

/** Sets a new goal, which replaces any earlier one of the conversation. Returns null while goals are disabled. */
export async function createGoalForSession(
  sessionId: string,
  description: string,
  budget?: GoalBudget,
): Promise<Goal | null> {
  const settings = getGoalSettings();
  // Checked before the session is opened, so a disabled feature gives null even for an unknown id.
  if (!settings.enabled) return null;
  const session = await getSm(sessionId);
  // Only a missing budget falls back to the settings. A 0 is kept and means unlimited: {
  // tokenBudget: 0 } with a default of 7 turns gives 7 turns and no token limit.
  const goal = createGoal(description, {
    turnBudget: budget?.turnBudget ?? settings.defaultTurnBudget,
    tokenBudget: budget?.tokenBudget ?? settings.defaultTokenBudget,
  });
  session.appendSessionMeta({ goal });
  return goal;
}

export function registerGoalHandlers(): void {
  handle(IPC_CHANNELS.GOAL_SET, createGoalForSession);
  // Reading and updating don't ask whether goals are enabled, so an existing goal can still be
  // seen and cleared after they are switched off.
  handle(IPC_CHANNELS.GOAL_GET, async (id) => (await getSm(id)).getLastSessionMeta()?.goal ?? null);
  handle(IPC_CHANNELS.GOAL_UPDATE, updateGoal);
  handle(IPC_CHANNELS.GOAL_GET_SETTINGS, getGoalSettings);
  handle(IPC_CHANNELS.GOAL_SET_SETTINGS, (settings) => {
    setConfig('goal', settings);
    return settings;
  });
}

async function updateGoal(sessionId: string, action: GoalAction): Promise<Goal | null> {
  const session = await getSm(sessionId);
  const current = session.getLastSessionMeta()?.goal;
  if (!current) return null;
  // An abandon that is not allowed throws here, before anything is appended, so the stored goal
  // stays as it was. For "clear" the result is undefined, and appending that removes the goal.
  const goal = afterAction(current, action);
  session.appendSessionMeta({ goal });
  return goal ?? null;
}

/** For a person who stops the agent: the next message must not go on with what was stopped. */
export function pauseGoal(sessionId: string): void {
  // Takes only a conversation that is already open, which needs no waiting: the pause is recorded
  // before this function returns.
  const session = getOpenConversation(sessionId);
  const current = session?.getLastSessionMeta()?.goal;
  if (!session || current?.status !== 'active' || !getGoalSettings().enabled) return;
  const goal = afterAction(current, 'pause');
  session.appendSessionMeta({ goal });
  if (goal) showInWindow(goal, sessionId);
}

/** For a change that the window has not asked for itself. */
export const showInWindow = (goal: Goal, sessionId: string): void =>
  sendToMainWindow(IPC_CHANNELS.GOAL_UPDATED, { ...goal, sessionId });

/**
 * Actions that don't fit the status return the same goal, except abandon, which throws for one
 * that has ended. A paused goal is abandoned in two steps, paused → active → failed, because
 * ALLOWED has no direct one. The reason "user" marks a deliberate stop, which is not reported as
 * unfinished work.
 */
function afterAction(goal: Goal, action: GoalAction): Goal | undefined {
  switch (action) {
    case 'pause':
      return goal.status === 'active' ? { ...transition(goal, 'paused'), pausedReason: 'user' } : goal;
    case 'resume':
      return goal.status === 'paused' ? resume(goal, getGoalSettings().defaultTokenBudget) : goal;
    case 'abandon':
      return transition(goal.status === 'paused' ? transition(goal, 'active') : goal, 'failed');
    case 'clear':
      return undefined;
  }
}

/** Asks a model that had no part in the work whether the goal is reached. Throws when it gives no usable answer. */
export function callGoalJudge(
  { description: goalDescription }: Goal,
  { recentTurns, userWords }: { recentTurns: readonly RecentTurn[]; userWords: readonly string[] },
  { providerId, modelName }: { providerId: string; modelName: string },
  signal: AbortSignal,
): Promise<GoalJudgeVerdict> {
  const { judgeModelId: chosen, judgeProviderId = providerId } = getGoalSettings();
  const judgeModelId = getModels().find(({ modelId }) => modelId === chosen)?.modelId; // it may have been deleted
  // Without a usable judge model, both model and provider come from the conversation, so the two
  // still belong together.
  const config = {
    providerId: judgeModelId ? chooseProviderOf(judgeModelId, judgeProviderId) : providerId,
    modelId: judgeModelId ?? modelName,
    contextWindow: JUDGE_CONTEXT_WINDOW,
  };
  // The newest work may hold whole files, which must leave room in the context window of the judge's model.
  const maxTokens = contextWindowOf(config.modelId, config.providerId) / 2;
  const texts = fitTexts(
    recentTurns.map(({ content }) => content),
    maxTokens,
  );
  // Only the contents were shortened, so each role is joined to its text again by index; the order
  // must not change in between.
  const fitting = recentTurns.map(({ role }, index) => ({ role, content: texts[index] ?? '' }));
  // With a context window of 200,000 tokens, maxTokens is 100,000 for the turns, and the user's
  // words get 25,000.
  const prompt = buildJudgePrompt({
    goalDescription,
    recentTurns: fitting,
    userWords: fitTexts(userWords, maxTokens / 4),
  });
  return runSubAgentInternal(JUDGE_AGENT, prompt, config, signal);
}

/** What an active goal adds to the system prompt. */
export function buildGoalPromptSection(goal: Goal | undefined): string {
  if (goal?.status !== 'active') return '';
  return `

## 当前目标
你正在围绕以下目标工作，直到独立判断器确认达成：
${goal.description}
（进度 ${fmtBudget(goal.turnsUsed, goal.turnBudget)} 轮）`;
}

/**
 * Doesn't look at the status, unlike buildGoalPromptSection, so the caller must know that the goal
 * should go on.
 */
export const buildContinuePrompt = (goal: Goal): string =>
  askForWindowLanguage(
    `【目标续跑】当前目标：${goal.description}
进度：已用 ${fmtBudget(goal.turnsUsed, goal.turnBudget)} 轮，${fmtBudget(goal.tokensUsed, goal.tokenBudget)} tokens。
请继续推进目标，完成后用工具产出结果。不要重复已完成的工作。`,
    'Go on in the language of the conversation.',
  );

/**
 * A budget of 0 means no limit: 3 of 20 gives "3/20", 3 of 0 gives "3/∞".
 */
const fmtBudget = (used: number, budget: number): string => `${used}/${budget === 0 ? '∞' : budget}`;
