/*
 * Renders the goal line with callbacks that fail, decline or do nothing, and checks what the
 * person reads and whether the typed text survives. The first two tests go through the same steps,
 * open the field, type and press Enter, and differ in how the call ends. The table covers the
 * wording of each state, and the last test moves between two conversations.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import { DEFAULT_GOAL_SETTINGS } from '../../../../../../shared/default-settings';
import type { Goal } from '../../../../../../shared/types/goals';
import { GoalStatusBar } from './GoalStatusBar';

test('a goal that could not be set keeps its text for another try, and the person learns why', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const told = vi.spyOn(toast, 'error');
  const asked: string[] = [];
  render(
    <GoalStatusBar
      goal={null}
      conversationId="a"
      isAnswering={false}
      onSet={async (description) => {
        asked.push(description);
        throw new Error('The disk is full');
      }}
      onControl={async () => {}}
      onDone={() => {}}
    />,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Set a goal' }));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Sort the inbox' } });
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });
  // The field closes at Enter and comes back with its text after the rejection, so it has to be
  // waited for.
  expect(await screen.findByDisplayValue('Sort the inbox')).toBeTruthy();
  expect(asked).toEqual(['Sort the inbox']);
  expect(told).toHaveBeenCalledWith(expect.any(String), { description: 'The disk is full' });
});

test('with goal mode switched off the field closes, and the person learns why nothing was set', async () => {
  const told = vi.spyOn(toast, 'info');
  render(
    <GoalStatusBar
      goal={null}
      conversationId="off"
      isAnswering={false}
      onSet={async () => null}
      onControl={async () => {}}
      onDone={() => {}}
    />,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Set a goal' }));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Sort the inbox' } });
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });
  // The message follows the awaited call, so it is not there yet right after the key press.
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  expect(screen.queryByRole('textbox')).toBeNull();
});

// The first row keeps an old reason for a pause, which must not count while the goal is active. In
// the third, the switched-off mode wins over the hint about the next message. In the last, a
// running answer changes nothing about a paused goal. Rows without a fourth value run with goal
// mode on.
test.each<[state: Partial<Goal>, isAnswering: boolean, said: string, enabled?: boolean]>([
  [{ status: 'active', pausedReason: 'turn_budget' }, true, 'In progress'], // it was resumed
  [{ status: 'active' }, false, 'Goes on with your next message'],
  [{ status: 'active' }, false, 'Goal mode is switched off', false],
  [{ status: 'paused', pausedReason: 'user' }, false, 'Paused'],
  [{ status: 'paused', pausedReason: 'turn_budget' }, true, 'Paused: all turns are used'],
])(
  'a goal that is %j is told as it stands, with an agent at work: %s',
  async (state, isAnswering, said, enabled = true) => {
    playBridge({ goalGetSettings: async () => ({ ...DEFAULT_GOAL_SETTINGS, enabled }) });
    // The cast allows a goal with just the fields that the line reads.
    const goal = { description: 'Sort the inbox', turnsUsed: 1, turnBudget: 2, ...state } as Goal;
    const nothing = { onSet: async () => null, onControl: async () => {}, onDone: () => {} };
    render(<GoalStatusBar goal={goal} conversationId="a" isAnswering={isAnswering} {...nothing} />);
    // The settings arrive after the first render, so the text for the switched-off mode appears
    // late.
    expect(await screen.findByText(said)).toBeTruthy();
  },
);

test('a goal that is being typed stays with its conversation', () => {
  const bar = (conversationId: string) => (
    <GoalStatusBar
      goal={null}
      conversationId={conversationId}
      isAnswering={false}
      onSet={async () => null}
      onControl={async () => {}}
      onDone={() => {}}
    />
  );
  const { rerender } = render(bar('a'));
  fireEvent.click(screen.getByRole('button', { name: 'Set a goal' }));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Sort the inbox' } });
  // The component stays mounted and gets another id. The draft is stored under that id, so b
  // starts with a closed field and a finds its text again.
  rerender(bar('b'));
  expect(screen.queryByRole('textbox')).toBeNull();
  rerender(bar('a'));
  expect(screen.getByDisplayValue('Sort the inbox')).toBeTruthy();
});
