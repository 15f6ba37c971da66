/*
 * Sends goal requests to the registered handlers and checks both the answers and what the session
 * then holds. The handlers are registered once for the module, while vault, settings and session
 * are made anew before each test, so no test sees another's goal. The agent's tool is called
 * directly, and its result is compared with what the window would get for the same session.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import type { DesktopWindow } from '../../platform/desktop/types';
import type { RequestChannel } from '../../shared/channel';
import { DEFAULT_GOAL_SETTINGS } from '../../shared/default-settings';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Goal, GoalAction } from '../../shared/types/goals';
import { callFrom } from '../ai-tools/calling-session';
import { createGoalTool } from '../ai-tools/goal-tools';
import { answerRequest } from '../ipc/handle';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { buildGoalPromptSection, registerGoalHandlers } from './goal-service';
import { createGoal } from './goal-state';

registerGoalHandlers();

const window = {} as DesktopWindow; // none of these channels speaks to the window that asks
/**
 * NoInfer lets the channel alone decide the argument types, so a wrong argument is a type error
 * instead of widening Args.
 */
const ask = <Args extends unknown[], Answer>(
  channel: RequestChannel<Args, Answer>,
  ...args: NoInfer<Args>
): Promise<Answer> => answerRequest(window, channel, args) as Promise<Answer>;

let session: MarigroveSessionManager;
let id = '';

beforeEach(async () => {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
  // The turn budget of 7 shows up again in the first test, which proves that a goal without its
  // own budget takes the one from the settings.
  setConfig('goal', { ...DEFAULT_GOAL_SETTINGS, defaultTurnBudget: 7 });
  session = await MarigroveSessionManager.create(vault);
  // The handlers find a session only once it has a message; the unsaved one further down has none
  // and is not found.
  session.appendUserMessage('Hello');
  id = session.getSessionId();
});

test('a goal set in the window takes the place of the one before, and "clear" leaves none', async () => {
  expect(await ask(IPC_CHANNELS.GOAL_GET, id)).toBeNull();
  await ask(IPC_CHANNELS.GOAL_SET, id, 'First');
  // Only the turn budget is left out here. The 0 must survive as a real value, since it means no
  // limit, and must not be replaced by the default.
  const goal = await ask(IPC_CHANNELS.GOAL_SET, id, 'Second', { tokenBudget: 0 });
  expect(goal).toMatchObject({ description: 'Second', status: 'active', turnBudget: 7, tokenBudget: 0 });
  expect(await ask(IPC_CHANNELS.GOAL_GET, id)).toEqual(goal);
  expect(await ask(IPC_CHANNELS.GOAL_UPDATE, id, 'clear')).toBeNull();
  expect(await ask(IPC_CHANNELS.GOAL_GET, id)).toBeNull();
  // With no goal left, an action answers null instead of failing.
  expect(await ask(IPC_CHANNELS.GOAL_UPDATE, id, 'pause')).toBeNull();
});

// Repeated actions change nothing, and a paused goal can be abandoned although paused → failed is
// not an allowed step. A failed goal stays failed, whatever is asked next.
test.each<[GoalAction[], Partial<Goal>]>([
  [['pause'], { status: 'paused', pausedReason: 'user' }],
  [['pause', 'pause', 'resume', 'resume'], { status: 'active' }],
  [['pause', 'abandon', 'resume'], { status: 'failed' }],
  [['abandon', 'pause'], { status: 'failed' }],
])('after %j the goal is %j', async (actions, expected) => {
  await ask(IPC_CHANNELS.GOAL_SET, id, 'Write');
  for (const action of actions) await ask(IPC_CHANNELS.GOAL_UPDATE, id, action);
  expect(await ask(IPC_CHANNELS.GOAL_GET, id)).toMatchObject(expected);
});

// Pause and resume pass over an ended goal, but abandon always attempts the transition, so the
// second one throws.
test('a goal that has ended cannot be abandoned', async () => {
  await ask(IPC_CHANNELS.GOAL_SET, id, 'Write');
  await ask(IPC_CHANNELS.GOAL_UPDATE, id, 'abandon');
  await expect(ask(IPC_CHANNELS.GOAL_UPDATE, id, 'abandon')).rejects.toThrow(
    'Invalid goal transition: failed → failed',
  );
});

test('the agent sets a goal, and learns why it cannot', async () => {
  // A default parameter replaces only undefined, so null is what stands for a call without a
  // session.
  const call = async (params: Record<string, unknown>, caller: MarigroveSessionManager | null = session) => {
    const { content } = await callFrom(caller ?? undefined)(createGoalTool).execute('call', params);
    return JSON.parse(content[0]?.type === 'text' ? content[0].text : '') as unknown;
  };
  const answer = await call({ description: 'Write', turnBudget: 3 });
  const goal = await ask(IPC_CHANNELS.GOAL_GET, id);
  expect(goal).toMatchObject({ description: 'Write', turnBudget: 3, tokenBudget: 5_000_000 });
  expect(answer).toEqual({ ok: true, goalId: goal?.id, message: '已设定目标：Write' });

  expect(await call({ description: 'Write' }, null)).toEqual({ error: 'No active session' });
  const unsaved = await MarigroveSessionManager.create(session.getVaultPath());
  expect(await call({ description: 'Write' }, unsaved)).toEqual({
    error: `Failed to create goal: Session not found: ${unsaved.getSessionId()}`,
  });
  await ask(IPC_CHANNELS.GOAL_SET_SETTINGS, { ...DEFAULT_GOAL_SETTINGS, enabled: false });
  expect(await call({ description: 'Write' })).toEqual({
    ok: false,
    error: 'Goal feature disabled or creation failed',
  });
  // Goals are still disabled here, and that is checked before the session is looked up. Hence an
  // unknown id gives null and no error.
  expect(await ask(IPC_CHANNELS.GOAL_SET, 'no such session', 'Write')).toBeNull();
});

test('only an active goal stands in the system prompt', () => {
  // A new goal starts with 0 turns used, so 3 is laid over it to get the progress 3/20.
  const goal = { ...createGoal('写完文档', { turnBudget: 20, tokenBudget: 0 }), turnsUsed: 3 };
  expect(buildGoalPromptSection(goal)).toBe(
    '\n\n## 当前目标\n你正在围绕以下目标工作，直到独立判断器确认达成：\n写完文档\n（进度 3/20 轮）',
  );
  expect(buildGoalPromptSection({ ...goal, turnBudget: 0 })).toMatch(/（进度 3\/∞ 轮）$/);
  expect(buildGoalPromptSection({ ...goal, status: 'paused' })).toBe('');
  expect(buildGoalPromptSection(undefined)).toBe('');
});
