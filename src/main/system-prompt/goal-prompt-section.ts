import type { Goal } from '../../shared/types/goals';

/** Follows the frozen system prompt while the conversation pursues a goal; brings its own blank line. */
export function buildGoalPromptSection(goal: Goal | null | undefined): string {
  if (goal?.status !== 'active') return '';
  const lines = [
    '## 当前目标',
    '你正在围绕以下目标工作，直到独立判断器确认达成：',
    goal.description,
    `（进度 ${fmtBudget(goal.turnsUsed, goal.turnBudget)} 轮）`,
  ];
  return `\n\n${lines.join('\n')}`;
}

export const fmtBudget = (used: number, budget: number): string => `${used}/${budget || '∞'}`;
