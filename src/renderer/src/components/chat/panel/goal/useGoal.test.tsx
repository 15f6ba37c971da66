/*
 * Checks that the hook settles on the right goal when reads, updates and events arrive in an
 * awkward order. Reads are held back by hand, so that a late answer can meet a newer state. The
 * first test changes the conversation during a read, the second changes the goal itself.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';

import { later, playBridge } from '../../../../../../../tests/support/window/played-bridge';
import type { Goal } from '../../../../../../shared/types/goals';
import { openConversation, showConversation } from '../../../../hooks/chat/open-conversations';
import { useGoal } from './useGoal';

const goal = (id: string, turnsUsed = 0): Goal => ({
  id,
  description: `Reach ${id}`,
  status: 'active',
  turnBudget: 50,
  turnsUsed,
  tokenBudget: 0,
  tokensUsed: 0,
  createdAt: 0,
  updatedAt: 0,
  consecutiveJudgeFailures: 0,
});

test('the goal of the conversation on screen is shown, whatever other conversations report', async () => {
  const slow = later<Goal | null>();
  const stored: Record<string, Promise<Goal | null>> = { a: slow.promise, b: Promise.resolve(goal('b')) };
  // Looked up at each call, so replacing an entry later changes what the next read finds.
  const bridge = playBridge({ goalGet: (id) => stored[id]! });
  const show = (id: string) => {
    openConversation(id);
    showConversation(id);
  };
  show('a');
  const { result, rerender } = renderHook(useGoal, { initialProps: 'a' });
  act(() => show('b'));
  rerender('b');
  // The answer for a arrives when b is already on screen, and must not take its place.
  await act(async () => slow.resolve(goal('a')));
  expect(result.current.goal).toEqual(goal('b'));

  act(() => bridge.fire('onGoalUpdated', { ...goal('a', 1), sessionId: 'a' }));
  expect(result.current.goal).toEqual(goal('b'));
  act(() => bridge.fire('onGoalUpdated', { ...goal('b', 1), sessionId: 'b' }));
  expect(result.current.goal).toEqual(goal('b', 1));

  // The agent has set a goal of its own, and reports without a conversation: what is stored decides.
  stored.b = Promise.resolve(goal('new'));
  // The goal in the event differs from the stored one on purpose: seeing “new” proves that the
  // hook has read again.
  await act(async () => bridge.fire('onGoalUpdated', goal('other')));
  expect(result.current.goal).toEqual(goal('new'));
});

test('a goal that was paused while it was being read stays paused', async () => {
  const slow = later<Goal | null>();
  const paused: Goal = { ...goal('a'), status: 'paused' };
  playBridge({ goalGet: () => slow.promise, goalUpdate: async () => paused });
  openConversation('a');
  showConversation('a');
  const { result } = renderHook(useGoal, { initialProps: 'a' });
  // The pause is answered while the first read is still open. That read then delivers the goal as
  // active, which is older news and must be dropped.
  await act(() => result.current.controlGoal('pause'));
  await act(async () => slow.resolve(goal('a')));
  expect(result.current.goal).toEqual(paused);
});
