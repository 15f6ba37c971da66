/*
 * Drives the mounted cards from the bridge events down to the answers that are sent back, with
 * fake timers in place of real waiting. Tests ask through a bridge event, let time pass and press
 * buttons, then compare the commands on screen with the recorded calls. The store behind the cards
 * is global and outlives the component, so a request can be pending while no card is mounted.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import { followConfirmations } from './pending-confirmations';
import { PendingConfirmations } from './PendingConfirmations';

let bridge: ReturnType<typeof playBridge>;
// The order counts: the clock is faked before a request takes its time from it, and the bridge is
// there before followConfirmations subscribes. Vitest runs the returned unsubscribe function after
// the test.
beforeEach(() => {
  vi.useFakeTimers();
  bridge = playBridge();
  render(<PendingConfirmations />);
  return followConfirmations();
});
afterEach(() => vi.useRealTimers());

const SOURCE = { sessionId: 'a', assistantMessageId: 'm', seq: 1 };
const askCommand = (callId: string, command: string) =>
  act(() => bridge.fire('onAIBashConfirmRequest', { callId, command, reason: 'Deletes files' }));
const askProject = (callId: string, project: string | null) =>
  act(() => bridge.fire('onAIProjectConfirmRequest', { callId, project, reason: '' }));
/**
 * The async variant also lets promises settle between timers, and act applies the state changes
 * they cause.
 */
const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
/**
 * Waits 0.8 seconds first, which is longer than the 700 ms in which approval is blocked.
 */
const press = async (text: string, index = 0) => {
  await pass(0.8);
  await act(async () => screen.getAllByText(text)[index]?.click());
};
const commands = () => [...document.querySelectorAll('pre')].map((command) => command.textContent);

// One is asked at 0 s and two at 10 s, so the labels read 50 and 60. Two is approved at 10.8 s;
// the wait of 100 seconds then passes the end of one at 60 s and would also reveal a second
// refusal.
test('each command has its own countdown and is refused once when it ends', async () => {
  askCommand('one', 'rm a');
  await pass(10);
  askCommand('two', 'rm b');
  expect(screen.getAllByText(/Auto-reject/).map((label) => label.textContent)).toEqual([
    'Auto-reject after 50s',
    'Auto-reject after 60s',
  ]);
  await press('Allow execution', 1);
  expect(commands()).toEqual(['rm a']);
  await pass(100);
  expect(commands()).toEqual([]);
  expect(bridge.callsOf('sendAIBashConfirmResponse')).toEqual([
    ['two', true],
    ['one', false],
  ]);
});

test('no click approves a command right after another card has come or gone', async () => {
  askCommand('one', 'rm a');
  await pass(1);
  askCommand('two', 'rm b');
  // The first card had settled, but the arrival of the second blocks it again. fireEvent clicks at
  // once, without the wait in press.
  fireEvent.click(screen.getAllByText('Allow execution')[0]!);
  expect(bridge.callsOf('sendAIBashConfirmResponse')).toEqual([]);
  await press('Allow execution');
  expect(commands()).toEqual(['rm b']);
  fireEvent.click(screen.getByText('Allow execution'));
  await press('Allow execution');
  expect(bridge.callsOf('sendAIBashConfirmResponse')).toEqual([
    ['one', true],
    ['two', true],
  ]);
});

test('the second click of a double click approves no command', async () => {
  askCommand('two', 'rm b');
  await pass(1);
  // The card has settled by now, so only the click count in detail tells the two clicks apart.
  fireEvent.click(screen.getByText('Allow execution'), { detail: 2 });
  expect(bridge.callsOf('sendAIBashConfirmResponse')).toEqual([]);
  fireEvent.click(screen.getByText('Allow execution'), { detail: 1 });
  expect(bridge.callsOf('sendAIBashConfirmResponse')).toEqual([['two', true]]);
});

test('the folder of a command hides nothing either', () => {
  // U+202E turns the direction of the text after it, so on screen tfard would read as draft.
  const request = { callId: 'one', command: 'rm *', reason: '', folder: '/notes/\u202Etfard' };
  act(() => bridge.fire('onAIBashConfirmRequest', request));
  expect(screen.getByText('U+202E')).toBeTruthy();
});

test('a question waits while the person looks elsewhere, and goes when nobody waits for its answer', async () => {
  askCommand('one', 'rm a');
  // With no card mounted no timer runs, but the request keeps its askedAt in the store; 20 seconds
  // later, 40 remain.
  cleanup();
  await pass(20);
  askCommand('two', 'rm b');
  render(<PendingConfirmations />);
  expect(commands()).toEqual(['rm a', 'rm b']);
  expect(screen.getByText('Auto-reject after 40s')).toBeTruthy();

  const end = { ...SOURCE, callId: 'one', name: 'bash', result: 'stopped', isError: true };
  act(() => bridge.fire('onAIStreamToolResult', end));
  expect(commands()).toEqual(['rm b']);
  await press('Reject');
});

test('a command whose answer did not arrive can be answered again', async () => {
  // The rejection ends respondToCommand before it dismisses the command, so the card stays and
  // unlocks.
  bridge.play({ sendAIBashConfirmResponse: () => Promise.reject(new Error('gone')) });
  askCommand('one', 'rm a');
  await press('Reject');
  expect(commands()).toEqual(['rm a']);
  bridge.play({ sendAIBashConfirmResponse: async () => true });
  await press('Allow execution');
  expect(commands()).toEqual([]);
});

test('an id that is used again stands for the newer question alone', async () => {
  askCommand('call_0', 'rm old');
  await pass(59);
  // The same id gets a new key, so React mounts a new card with its own minute. The old card would
  // have refused at 60 s; the check comes at 89 s.
  askCommand('call_0', 'rm new');
  expect(commands()).toEqual(['rm new']);
  await pass(30);
  expect(bridge.callsOf('sendAIBashConfirmResponse')).toEqual([]);
});

test('a project card replaces an older one of its conversation, whose time has run out', async () => {
  const ask = (callId: string, conversationId: string) =>
    act(() =>
      bridge.fire('onAIProjectConfirmRequest', { callId, conversationId, project: 'Garden', reason: callId }),
    );
  // Only first shares its conversation with a later request, so it alone disappears.
  ask('first', 'a');
  ask('other', 'b');
  ask('second', 'a');
  expect(screen.getAllByText(/first|other|second/).map((reason) => reason.textContent)).toEqual([
    'other',
    'second',
  ]);
  await press('Cancel');
  await press('Cancel');
});

test('a project card is gone with its answer, and only consent names a project', async () => {
  // These requests name no conversation, so none replaces another.
  askProject('one', 'Garden');
  askProject('two', 'Garden');
  askProject('three', null);
  expect(screen.getByText('Inbox')).toBeTruthy();
  await press('Cancel');
  await press('Apply change');
  await press('Apply change');
  expect(screen.queryByText('Apply change')).toBeNull();
  expect(bridge.callsOf('projectConfirmResponse')).toEqual([
    ['one', false, null],
    ['two', true, 'Garden'],
    ['three', true, null],
  ]);
});
