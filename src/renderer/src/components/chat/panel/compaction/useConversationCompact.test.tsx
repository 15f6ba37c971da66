/*
 * Plays compaction events and call results against the hook and checks what it collapses, saves
 * and announces. Two conversations with four messages each are opened before every test and the
 * first is shown, so that each test can tell the shown conversation from another one. Events are
 * fired by hand and the answers to calls are held back where their order matters. The shown id and
 * the hook's own prop are separate, so a switch needs both showConversation and a rerender.
 */
import { act, renderHook } from '@testing-library/react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../../../tests/support/window/played-bridge';
import type { CompactResult } from '../../../../../../shared/types/compaction';
import {
  changeConversation,
  openConversation,
  showConversation,
} from '../../../../hooks/chat/open-conversations';
import { useConversationCompact } from './useConversationCompact';

const RESULT: CompactResult = { summary: 'Tea', entriesCompacted: 12, totalEntries: 14 };
const saveCompactResult = vi.fn();
let bridge: ReturnType<typeof playBridge>;

beforeEach(() => {
  vi.restoreAllMocks();
  saveCompactResult.mockReset();
  bridge = playBridge();
  for (const id of ['a', 'b']) openConversation(id, bridge.store(id, 'One', 'Two', 'Three', 'Four'));
  showConversation('a');
});

const follow = (conversationId: string | null = 'a') =>
  renderHook((id) => useConversationCompact({ conversationId: id, saveCompactResult }), {
    initialProps: conversationId,
  });

test('an automatic compaction collapses what it replaces, but not the question that is being answered', () => {
  const success = vi.spyOn(toast, 'success');
  const { result } = follow();
  // With an answer under way, the cut falls before the last question. Of a0 to a3 that leaves a0
  // and a1, which the end of this test expects.
  changeConversation('a', { status: 'streaming' });
  act(() => bridge.fire('onCompactState', { sessionId: 'b', status: 'started' }));
  expect(result.current.isCompacting).toBe(false);
  act(() => bridge.fire('onCompactState', { sessionId: 'a', status: 'started' }));
  expect(result.current.isCompacting).toBe(true);
  // The other conversation finishes first: its result must neither end the compaction here nor be
  // saved.
  act(() => bridge.fire('onCompactState', { sessionId: 'b', status: 'done', ...RESULT }));
  expect([result.current.isCompacting, saveCompactResult.mock.calls]).toEqual([true, []]);
  act(() => bridge.fire('onCompactState', { sessionId: 'a', status: 'done', ...RESULT }));
  expect(result.current).toMatchObject({ isCompacting: false, compactedMessageIds: new Set(['a0', 'a1']) });
  expect(success.mock.calls).toEqual([['Compacted the earlier messages']]);
});

test('a summary that the person asked for is announced once, and only beside its conversation', async () => {
  const success = vi.spyOn(toast, 'success');
  const answers = [later<CompactResult>(), later<CompactResult>()];
  bridge.play({ sessionCompact: () => answers.shift()!.promise });
  // A copy, because each call shifts its answer out of the array, while the test still has to
  // resolve both later.
  const [first, second] = [...answers] as [(typeof answers)[0], (typeof answers)[0]];
  const { result, rerender } = follow();

  // The promise is not awaited: it settles once the answer is resolved below, so waiting here
  // would never end.
  await act(async () => void result.current.handleCompactStart('keep the tea'));
  expect(bridge.callsOf('sessionLoad')).toEqual([['a', true]]); // the engine may have had another session open
  expect(bridge.callsOf('sessionCompact')).toEqual([['keep the tea']]);
  // The event reports the same result as the call. It has to be ignored, or the summary would be
  // saved and announced twice.
  act(() => bridge.fire('onCompactState', { sessionId: 'a', status: 'done', ...RESULT }));
  await act(async () => first.resolve(RESULT));
  // Nothing is being answered this time, so all four messages are collapsed.
  expect(result.current.compactedMessageIds.size).toBe(4);
  expect([success.mock.calls.length, saveCompactResult.mock.calls]).toEqual([1, [[RESULT]]]);

  await act(async () => void result.current.handleCompactStart());
  // The person leaves while the second summary is still being made. Its result then ends the
  // compaction without a message, and the count of announcements stays at one.
  act(() => showConversation('b'));
  rerender('b');
  await act(async () => second.resolve(RESULT));
  expect(result.current).toMatchObject({ isCompacting: false, compactedMessageIds: new Set() });
  expect(success).toHaveBeenCalledTimes(1);
});

test('failures are told, and a conversation that has not begun compacts no other', async () => {
  const error = vi.spyOn(toast, 'error');
  bridge.play({ sessionCompact: () => Promise.reject(new Error('No model available')) });
  const { result, rerender } = follow();
  await act(() => result.current.handleCompactStart());
  act(() => showConversation(null));
  rerender(null);
  await act(() => result.current.handleCompactStart());
  // The first message comes from the rejected call, the second from the missing conversation,
  // which never reaches the engine.
  expect(error.mock.calls.flat()).toEqual(['No model available', expect.stringContaining('too short')]);
  expect(bridge.callsOf('sessionCompact')).toHaveLength(1);
});
