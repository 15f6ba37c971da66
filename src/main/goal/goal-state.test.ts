/*
 * Checks status changes, renewed budgets and ids, starting from one shared goal with 5 turns and
 * no token limit. The tests spread it into copies and never change it, so their order doesn't
 * matter.
 */
import { expect, test } from 'vitest';

import type { Goal } from '../../shared/types/goals';
import { createGoal, resume, transition } from './goal-state';

const goal = createGoal('Write it', { turnBudget: 5, tokenBudget: 0 });

test('a goal may only become what its status allows', () => {
  const statuses: Goal['status'][] = ['idle', 'active', 'paused', 'done', 'failed'];
  const allowed = statuses.flatMap((from) =>
    statuses
      .filter((to) => {
        // With 1 as the old time, any real clock reading is later, which shows that the transition
        // has set a new one.
        const before: Goal = { ...goal, status: from, updatedAt: 1, pausedReason: 'user' };
        try {
          const after = transition(before, to);
          expect(after).toEqual({ ...before, status: to, updatedAt: after.updatedAt });
          return after.updatedAt > 1;
        } catch (error) {
          // A failed expectation in the try block lands here too, and still fails the test because
          // it is not this error.
          expect(error).toEqual(new Error(`Invalid goal transition: ${from} → ${to}`));
          return false;
        }
      })
      .map((to) => `${from} → ${to}`),
  );
  expect(allowed).toEqual([
    'idle → active',
    'active → paused',
    'active → done',
    'active → failed',
    'paused → active',
  ]);
});

test.each<[what: string, before: Partial<Goal>, after: Partial<Goal>, defaultTokenBudget?: number]>([
  ['all turns', { turnsUsed: 6, tokensUsed: 7 }, { turnsUsed: 0, tokensUsed: 7 }],
  ['all tokens', { turnsUsed: 3, tokensUsed: 90 }, { turnsUsed: 3, tokensUsed: 0 }],
  ['tokens that are more by now', { tokensUsed: 90 }, { tokensUsed: 0, tokenBudget: 500 }, 500],
  ['tokens that have no limit by now', { tokensUsed: 90 }, { tokensUsed: 0, tokenBudget: 0 }, 0],
  ['a part of both', { turnsUsed: 3, tokensUsed: 7 }, { turnsUsed: 3, tokensUsed: 7 }],
  ['turns without end', { turnBudget: 0, turnsUsed: 99 }, { turnsUsed: 99 }],
])('a goal that has used %s is resumed with a budget', (_, before, after, defaultTokenBudget = 80) => {
  // The token budget is 80 unless a row replaces it, so 90 used tokens are too many and 7 are not.
  // With a default of 500, the larger of 80 and 500 is granted.
  const paused: Goal = { ...goal, tokenBudget: 80, ...before, status: 'paused' };
  expect(resume(paused, defaultTokenBudget)).toMatchObject({
    ...paused,
    ...after,
    status: 'active',
    updatedAt: expect.any(Number),
  });
});

test('goals of the same millisecond have different ids', () => {
  const other = createGoal('Write it', { turnBudget: 5, tokenBudget: 0 });
  expect(goal.id).toMatch(/^goal_\d{13}_[0-9a-z]{6}$/);
  expect(other.id).not.toBe(goal.id);
});
