/*
 * Lets the agent set a goal for the conversation from which it calls the tool. The session is
 * looked up first, because a goal is created for a session id; without one nothing is created. The
 * goal service then gets the description and the two optional budgets, and its answer becomes the
 * tool's result.
 */
import { Type } from 'typebox';

import { FAILURES } from '../../shared/failures';
import { createGoalForSession } from '../goal/goal-service';
import { log } from '../logging/logger';
import { callingSession } from './calling-session';
import { defineTool } from './define-tool';

const logger = log.scope('goal-tool');

/** A goal is part of every further message of its conversation. */
const MAX_DESCRIPTION = 4000;

const DESCRIPTION = `为当前会话设定一个驱动目标。设定后 agent 会围绕目标多轮推进，直到独立判断器确认达成。

何时使用：
- 用户打出裸 \`/goal\` 但未给出目标描述（由你根据上下文确定并创建）
- 用户明确表达要"完成某个具体可交付成果"（如"写完这篇 PR 文档并检查所有链接"）
- 任务需要多轮推进、有明确验收标准

目标描述要求：
- 清晰、具体、可判定达成（判断器会据此验收）
- 一句话说明要达成的成果，不要写成步骤`;

/** Lets the agent set the goal of its conversation. */
export const createGoalTool = defineTool({
  name: 'create_goal',
  label: 'Create Goal',
  description: DESCRIPTION,
  parameters: Type.Object({
    description: Type.String({
      minLength: 1,
      maxLength: MAX_DESCRIPTION,
      description: '目标的清晰描述（要达成的成果，可判定达成）',
    }),
    turnBudget: Type.Optional(Type.Number({ description: '最大推进轮数，省略则读全局配置默认值' })),
    tokenBudget: Type.Optional(Type.Number({ description: 'token 安全网上限，省略则读全局配置默认值' })),
  }),
  failure: FAILURES.goalFailed,
  // Both budgets stay undefined when the model leaves them out, and no default is filled in here.
  async run({ description, ...budget }) {
    const sessionId = callingSession()?.getSessionId();
    if (!sessionId) return { error: FAILURES.noConversation.text };
    const goal = await createGoalForSession(sessionId, description, budget);
    // The service answers with nothing instead of throwing when it makes no goal, so this has to
    // be told to the model as a failure.
    if (!goal) return { ok: false, error: 'Goal feature disabled or creation failed' };
    logger.debug('Goal created via tool call', sessionId, goal.id);
    return { ok: true, goalId: goal.id, message: `已设定目标：${description}` };
  },
});
