import { randomLetters } from '../../shared/random-letters';
import type { Goal, GoalBudget } from '../../shared/types/goals';

type Status = Goal['status'];

/** Allowed status transitions. Done and failed goals keep their status until they are cleared or replaced. */
export const ALLOWED: Record<Status, readonly Status[]> = {
  idle: ['active'],
  active: ['done', 'paused', 'failed'],
  paused: ['active'],
  done: [],
  failed: [],
};

export const canTransition = (from: Status, to: Status): boolean => ALLOWED[from].includes(to);

export function transition(goal: Goal, to: Status): Goal {
  if (!canTransition(goal.status, to)) throw new Error(`Invalid goal transition: ${goal.status} → ${to}`);
  return { ...goal, status: to, updatedAt: Date.now() };
}

/** A budget of 0 is unlimited. */
const isUsedUp = (budget: number, used: number): boolean => budget > 0 && used >= budget;

export function exhaustedBudget(goal: Goal): 'token_budget' | 'turn_budget' | undefined {
  if (isUsedUp(goal.tokenBudget, goal.tokensUsed)) return 'token_budget';
  return isUsedUp(goal.turnBudget, goal.turnsUsed) ? 'turn_budget' : undefined;
}

/**
 * Grants a used-up budget once more: with nothing left, the goal would pause again after its next turn. Tokens that were too
 * few are then as many as a new goal gets, if that is more.
 */
export function resume(goal: Goal, defaultTokenBudget: number): Goal {
  const { turnBudget, turnsUsed, tokenBudget, tokensUsed } = goal;
  const resumed = transition(goal, 'active');
  const next = {
    ...resumed,
    resumedAt: resumed.updatedAt,
    turnsUsed: isUsedUp(turnBudget, turnsUsed) ? 0 : turnsUsed,
  };
  if (!isUsedUp(tokenBudget, tokensUsed)) return next;
  const larger = defaultTokenBudget > 0 ? Math.max(tokenBudget, defaultTokenBudget) : 0;
  return { ...next, tokensUsed: 0, tokenBudget: larger };
}

export function createGoal(description: string, { turnBudget, tokenBudget }: Required<GoalBudget>): Goal {
  const now = Date.now();
  return {
    id: `goal_${now}_${randomLetters(6)}`,
    description,
    status: 'active',
    turnBudget,
    turnsUsed: 0,
    tokenBudget,
    tokensUsed: 0,
    createdAt: now,
    updatedAt: now,
    consecutiveJudgeFailures: 0,
  };
}
