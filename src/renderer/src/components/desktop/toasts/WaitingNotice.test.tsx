/*
 * Plays questions of the agent through a fake bridge and watches the notice from two views.
 * WaitingNotice renders nothing itself: its toast appears through Toaster, so the two are mounted
 * together. The following of confirmations starts before the first question is fired and is
 * stopped at the end.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import { followConfirmations } from '../../chat/cards/confirmation/pending-confirmations';
import { Toaster } from './Toaster';
import { WaitingNotice } from './WaitingNotice';

test('another screen tells that the agent waits for an answer, until it does no longer, and leads to the chat', async () => {
  const bridge = playBridge();
  const stop = followConfirmations();
  const onShow = vi.fn<() => void>();
  const screens = (view: 'chat' | 'notes') => (
    <>
      <WaitingNotice view={view} onShow={onShow} />
      <Toaster />
    </>
  );
  const { rerender } = render(screens('chat'));
  const ask = (callId: string) =>
    act(() => bridge.fire('onAIBashConfirmRequest', { callId, command: 'rm a', reason: '' }));
  const notice = () => screen.queryByText('The agent is waiting for your answer');

  ask('one');
  // The chat is in view, so the open question needs no toast until the view changes.
  expect(notice()).toBeNull();
  rerender(screens('notes'));
  await screen.findByText('The agent is waiting for your answer');
  const source = { sessionId: 'a', assistantMessageId: 'm', seq: 1 };
  // The result has the callId of the question, which ends it without a click on the notice.
  const end = { ...source, callId: 'one', name: 'bash', result: 'refused', isError: true };
  act(() => bridge.fire('onAIStreamToolResult', end));
  // Retries, since a dismissed toast need not leave the document at once.
  await waitFor(() => expect(notice()).toBeNull());

  ask('two');
  const button = await screen.findByText('Show');
  act(() => button.click());
  expect(onShow).toHaveBeenCalledOnce();
  stop();
});
