/*
 * Runs the chat hook against a bridge that answers in place of the real `window.api`. Conversation
 * `a` is stored and remembered before each test, so mounting the hook reopens it. The tests then
 * send messages or fire stream events, let pending work finish with `settled`, and check what the
 * hook or the stores hold. Open conversations and sub-agents live in stores outside the component,
 * so a test can unmount the panel and still watch an answer continue.
 */
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { playBridge, textOf } from '../../../../../tests/support/window/played-bridge';
import { AIService } from '../../services/AIService';
import { LAST_ACTIVE_CONVERSATION_STORAGE_KEY } from './last-active-conversation';
import { useMessages } from './open-conversations';
import { useChatSession } from './useChatSession';
import { followSubagents, useSubagentStream } from './useSubagentStream';
import { useTokenStore } from './useTokenStore';

const aiService = new AIService({ providerId: 'p', modelId: 'm' });
let bridge: ReturnType<typeof playBridge>;
let draws = 0;

/**
 * Counting inside the callback counts renders of the hook, which the first test compares before
 * and after a stream.
 */
const openPanel = () =>
  renderHook(() => {
    draws++;
    return useChatSession(aiService);
  });
/**
 * A timer fires only after the promise callbacks already queued, and those they queue in turn, so
 * chains of resolved bridge calls have run by then. `act` applies the resulting state updates.
 */
const settled = () => act(() => new Promise<void>((resolve) => setTimeout(resolve)));

beforeEach(() => {
  bridge = playBridge();
  bridge.store('a', 'One', 'Two');
  localStorage.setItem(LAST_ACTIVE_CONVERSATION_STORAGE_KEY, 'a');
});

test('the chat opens with the last conversation, and an answer goes on while another view is shown', async () => {
  const panel = openPanel();
  // Nothing has been read yet: the remembered id makes `isOpening` start as true, and the screen
  // is empty, which together give `isRestoring`.
  expect(panel.result.current).toMatchObject({ isEmpty: true, isRestoring: true });
  await settled();
  expect(panel.result.current).toMatchObject({ conversationId: 'a', isEmpty: false, isRestoring: false });

  // `void` keeps the callback from returning the promise. Otherwise `act` would wait for the
  // sending while the answer can only end further down.
  act(() => void panel.result.current.sendMessage('Ask'));
  panel.unmount();
  bridge.runOf('a').say('Slow ');
  // Unmounting leaves the conversation but keeps its remembered id, so the second panel reopens
  // `a`. Its pending run makes the window's messages win over the stored ones, which lack the text
  // said in between.
  const again = openPanel();
  const messages = renderHook(useMessages);
  await settled();
  expect(again.result.current.status).toBe('streaming');

  // The components around the messages do not render again while an answer streams.
  const before = draws;
  // Each chunk has an `act` of its own, so React could render 50 times. A single `act` around the
  // loop might batch them and hide needless renders.
  for (let count = 0; count < 50; count++) act(() => bridge.runOf('a').say('and steady '));
  expect(draws).toBe(before);
  expect(messages.result.current.map(textOf).at(-1)).toBe(`Slow ${'and steady '.repeat(50)}`);
  act(() => bridge.runOf('a').end());
  await settled();
  expect(again.result.current).toMatchObject({ status: 'ready' });
});

test('a message sent before the last conversation has come up goes to it', async () => {
  const panel = openPanel();
  // The read of `a` has not answered yet, so no conversation is shown. Creating a session at this
  // point would raise the switch number and cancel the reopening.
  act(() => void panel.result.current.sendMessage('Quick'));
  await settled();
  expect(panel.result.current.conversationId).toBe('a');
  expect(bridge.textsOf('a')).toEqual(['One', 'Two', 'Quick']);
});

test('sizes and sub-agents of other conversations leave the screen alone', async () => {
  const stopFollowing = followSubagents();
  const { result, unmount } = openPanel();
  await settled();
  const report = (sessionId: string, used: number) =>
    act(() => bridge.fire('onTokenUsage', { sessionId, used, total: 1000 }));
  // The report for `b` comes last and is larger, so it would replace the 700 if reports were not
  // told apart by session. 700 of 1000 is already enough for the warning.
  report('a', 700);
  report('b', 900);
  expect(useTokenStore.getState()).toMatchObject({ used: 700, total: 1000 });
  expect(useTokenStore.getState().isWarning()).toBe(true);

  const start = (subagentId: string, toolCallId: string) =>
    act(() => {
      bridge.fire('onSubagentStart', {
        subagentId,
        toolCallId,
        agentType: 'research',
        agentName: 'research',
        prompt: 'Look',
        maxTurns: 30,
        model: 'm',
      });
      bridge.fire('onAIStreamChunk', { subagentId, chunk: 'Found' });
    });
  // The running answer of `a` gets a tool call with id `c`. A sub-agent belongs to the screen when
  // its `toolCallId` matches such a call: `call of b` matches none, `c` does.
  act(() => void result.current.sendMessage('Ask'));
  act(() => {
    const call = { ...bridge.runOf('a').next(), callId: 'c', name: 'spawn_subagent', args: '{}' };
    bridge.fire('onAIStreamToolCall', call);
  });
  start('sub-b', 'call of b');
  expect(result.current.activeSubagentId).toBeNull();
  start('sub-a', 'c');
  expect(result.current.activeSubagentId).toBe('sub-a');

  // Their work goes on while another view is shown.
  unmount();
  // Cleanup of the hook clears only the active id. The chunk still reaches `sub-a`, where it
  // extends the existing text part to `Found it` instead of adding a second one.
  bridge.fire('onAIStreamChunk', { subagentId: 'sub-a', chunk: ' it' });
  const { subagents, activeSubagentId } = useSubagentStream.getState();
  expect(activeSubagentId).toBeNull();
  expect([...subagents.values()].map(({ id, parts }) => [id, parts])).toEqual([
    ['sub-b', [{ type: 'text', text: 'Found' }]],
    ['sub-a', [{ type: 'text', text: 'Found it' }]],
  ]);
  // Ends the run and then the subscription, so that neither reaches into the next test.
  bridge.runOf('a').end();
  await settled();
  stopFollowing();
});

test('an answer to a question counts only when the agent took it', async () => {
  const { result } = openPanel();
  const messages = renderHook(useMessages);
  await settled();
  act(() => void result.current.sendMessage('Ask me'));
  act(() => {
    const call = { ...bridge.runOf('a').next(), callId: 'q', name: 'ask_user', args: '{}' };
    bridge.fire('onAIStreamToolCall', call);
  });
  // A function, because each update gives a new message list; a stored part would keep its old
  // status.
  const question = () => messages.result.current.at(-1)?.parts[0];

  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The bridge refuses the answer: the question must stay open for another try, and the refusal is
  // logged once.
  bridge.play({ sendAIHilResponse: async () => false });
  await act(() => result.current.onHilSubmit('q', 'tea'));
  expect(question()).toMatchObject({ status: 'calling' });
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
  // Now the answer is taken. It is stored as JSON under `answer`, and since one of the chosen
  // values, `tea`, is also the id of a listed skill, that skill becomes active.
  bridge.play({
    sendAIHilResponse: async () => true,
    skillList: async () => [{ id: 'tea' } as never],
  });
  await act(() => result.current.onHilSubmit('q', ['black', 'tea']));
  expect(question()).toMatchObject({ status: 'done', result: '{"answer":["black","tea"]}' });
  expect(result.current.activeSkillId).toBe('tea');
});

test('a message takes its conversation out of the archive', async () => {
  const rows = await window.api.conversationList();
  // The rows are read before the override and only marked as archived, so the list the panel loads
  // still describes the stored conversation.
  bridge.play({ conversationList: async () => rows.map((row) => ({ ...row, isArchived: true })) });
  const panel = openPanel();
  await settled();
  act(() => void panel.result.current.sendMessage('Back again'));
  await settled();
  // One call with the single argument `a`: each inner array holds the arguments of one call.
  expect(bridge.callsOf('conversationUnarchive')).toEqual([['a']]);
});
