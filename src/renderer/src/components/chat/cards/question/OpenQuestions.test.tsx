/*
 * Checks when a question that arrives through the bridge is drawn as a card of its own. Two
 * conversations hold a call with the same id, `call_1`, and the test switches between them while
 * the question belongs to `asking`. The card may vanish only beside an `ask_user` call in that
 * conversation.
 */
import { act, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import type { ChatMessage, ToolCallPart } from '../../../../../../shared/types/messages';
import { openConversation, showConversation } from '../../../../hooks/chat/open-conversations';
import { followConfirmations } from '../confirmation/pending-confirmations';
import { OpenQuestions } from './OpenQuestions';

const call = (name: string): ToolCallPart => ({
  type: 'tool_call',
  callId: 'call_1',
  name,
  args: '{}',
  status: 'done',
});
const answer = (...parts: ToolCallPart[]): ChatMessage => ({
  id: 'm',
  role: 'assistant',
  createdAt: 0,
  parts,
});

test('a question is shown unless the conversation on screen shows it, whatever other calls have its id', () => {
  const bridge = playBridge();
  const stop = followConfirmations();
  openConversation('yesterday', { messages: [answer(call('ask_user'))] });
  openConversation('asking', { messages: [answer(call('spawn_subagent'))] });
  render(<OpenQuestions onAnswer={async () => true} />);
  act(() =>
    bridge.fire('onAIHilRequest', {
      callId: 'call_1',
      conversationId: 'asking',
      type: 'confirm',
      title: 'Pay?',
    }),
  );
  // Switches inside `act`, so that the component has rendered anew before the title is looked up.
  const isShownBeside = (id: string) => {
    act(() => showConversation(id));
    return screen.queryByText('Pay?') !== null;
  };
  expect(isShownBeside('yesterday')).toBe(true);
  expect(isShownBeside('asking')).toBe(true); // a sub-agent asks
  // Still `call_1`, but now an `ask_user` call, so the conversation shows the question itself.
  act(() => openConversation('asking', { messages: [answer(call('ask_user'))] }));
  expect(isShownBeside('asking')).toBe(false);
  stop();
});
