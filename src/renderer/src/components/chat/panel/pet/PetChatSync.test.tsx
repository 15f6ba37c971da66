/*
 * Plays an answer from submission to its end through the conversation store and records what
 * PetChatSync tells the pet. Fake timers make the 250 ms throttle exact, and the order of the
 * recorded lines is part of the expectation.
 */
import { act, render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import type { ChatStatus } from '../../../../../../shared/types/chat';
import type { ChatMessage } from '../../../../../../shared/types/messages';
import {
  changeConversation,
  openConversation,
  showConversation,
} from '../../../../hooks/chat/open-conversations';
import { PetChatSync } from './PetChatSync';

test('the pet gets the start and the end of an answer at once, and throttled updates in between', async () => {
  vi.useFakeTimers();
  const told: string[] = [];
  playBridge({
    // push returns the new length, so the comparison makes the played call resolve to true.
    petChatUpdate: async ({ status, text }) => told.push(`${status}: ${text}`) > 0,
    petChatClear: async (id) => told.push(`cleared ${id}`) > 0,
  });
  const show = (status: ChatStatus, text = '') => {
    const answer: ChatMessage = { id: '1', role: 'assistant', parts: [{ type: 'text', text }], createdAt: 0 };
    act(() => changeConversation('a', { status, messages: [answer] }));
  };
  openConversation('a');
  showConversation('a');
  const { unmount } = render(<PetChatSync />);
  show('submitted');
  show('streaming', 'One');
  show('streaming', 'One two');
  show('streaming', 'One two three');
  await act(() => vi.advanceTimersByTimeAsync(250));
  show('streaming', 'One two three four');
  show('ready', 'One two three four.');
  unmount();
  // "One two" is missing because the next text cancelled its timer, and "One two three four"
  // because the status changed to ready before its wait was over.
  expect(told).toEqual([
    'cleared chat:a',
    'submitted: Thinking...',
    'streaming: One',
    'streaming: One two three',
    'ready: One two three four.',
  ]);
  vi.useRealTimers();
});
