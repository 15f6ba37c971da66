/*
 * Tests the composer together with the real session hook, against a played bridge in place of the
 * main program. One test follows text typed around an open question, the other the draft of a
 * first message while its conversation is being created. Both act through the editor and then look
 * at the calls and the drafts that result.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../../tests/support/window/played-bridge';
import { openConversation, showConversation } from '../../../hooks/chat/open-conversations';
import { useChatSession } from '../../../hooks/chat/useChatSession';
import { AIService } from '../../../services/AIService';
import { keepDraft, readDraft } from '../../../services/drafts';
import { followConfirmations } from '../cards/confirmation/pending-confirmations';
import { createAttachment } from '../input/attachments/create-attachment';
import { PanelComposer } from './PanelComposer';

const aiService = new AIService({ providerId: 'p', modelId: 'm' });

/**
 * With no models the selected one is not found, so the warning about images stays away.
 */
function Panel() {
  const session = useChatSession(aiService);
  return (
    <PanelComposer
      {...{ models: [], providers: [], selectedModelId: '', defaultModelId: '' }}
      {...{ yoloMode: false, isCompacting: false, input: createRef(), session }}
      {...{ onSelectModel: vi.fn(), onOpenSettings: vi.fn(), onEditModel: vi.fn(), onToggleYolo: vi.fn() }}
      onCompactStart={async () => {}}
    />
  );
}

/**
 * The timer fires after the promise callbacks that are already waiting, and `act` applies the
 * React updates they cause.
 */
const settled = () => act(() => new Promise<void>((resolve) => setTimeout(resolve)));

/**
 * The input event has to come before Enter: it bubbles to the composer, which then marks the text
 * as an answer to the open question.
 */
function press(editor: HTMLElement, text: string): Promise<void> {
  document.execCommand = () => (editor.replaceChildren(), true); // jsdom edits nothing
  editor.textContent = text;
  fireEvent.input(editor);
  fireEvent.keyDown(editor, { key: 'Enter' });
  return settled();
}

test('what is typed below a question answers it, and keeps it open; what comes too early or too late is queued', async () => {
  // The first answer arrives in time, the second finds the question closed.
  const isOpen = vi.fn().mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  const bridge = playBridge({ sendAIHilResponse: isOpen });
  window.internal.keepQuestionOpen = vi.fn(async () => {});
  window.internal.enqueue = vi.fn(async () => {});
  const stop = followConfirmations();
  openConversation('a', { status: 'streaming' });
  const view = render(<Panel />);
  await settled();
  act(() => showConversation('a'));
  const editor = screen.getByRole('textbox');
  document.execCommand = () => (editor.replaceChildren(), true); // jsdom edits nothing
  editor.textContent = 'And the dates';
  fireEvent.input(editor);
  // The text is already in the editor when the question comes. No input has been marked since, so
  // Enter must queue it although a question is open.
  act(() =>
    bridge.fire('onAIHilRequest', { callId: 'one', conversationId: 'a', type: 'confirm', title: '?' }),
  );
  fireEvent.keyDown(editor, { key: 'Enter' });
  await settled();
  expect(vi.mocked(window.internal.enqueue).mock.calls[0]?.[0].text).toBe('And the dates');
  // Forgets the first queued message, so that the checks below see only later calls.
  vi.mocked(window.internal.enqueue).mockClear();
  await press(screen.getByRole('textbox'), 'A leaflet');
  expect(window.internal.keepQuestionOpen).toHaveBeenCalledWith('one');
  expect(window.internal.enqueue).not.toHaveBeenCalled();
  // Tried as an answer first; the `false` from the bridge then sends it on to the queue.
  await press(screen.getByRole('textbox'), 'Or a letter');
  expect(isOpen.mock.calls).toEqual([
    ['one', 'A leaflet'],
    ['one', 'Or a letter'],
  ]);
  expect(vi.mocked(window.internal.enqueue).mock.calls[0]?.[0].text).toBe('Or a letter');
  stop();
  view.unmount();
});

test('the first message of a conversation stays in the draft, with its files, until the program has it', async () => {
  // Holds back the creation of the conversation, so the draft can be examined in between.
  const created = later<{ sessionId: string; sessionFile: string }>();
  const bridge = playBridge({ sessionCreate: () => created.promise });
  const draft = () => [readDraft('message'), readDraft('message-attachments')];
  const files = [createAttachment('Tea.md', '1', '/vault/Tea.md')];
  keepDraft('message', 'Where does it grow?');
  keepDraft('message-attachments', files);

  render(<Panel />);
  await settled();
  const editor = screen.getByRole('textbox');
  document.execCommand = () => (editor.replaceChildren(), true); // jsdom edits nothing
  fireEvent.keyDown(editor, { key: 'Enter' });
  await settled();
  expect(draft()).toEqual(['Where does it grow?', files]); // the page may be reloaded now
  // Notes at each write of a draft how many messages had been sent by then. A 0 in the set would
  // mean that the draft was touched before the program had the message; the expected `[1]` means
  // that every write came after the one send.
  const sentBefore = new Set<number>();
  window.internal.keepDraft = async () => void sentBefore.add(bridge.callsOf('aiStreamChat').length);
  created.resolve({ sessionId: 'new', sessionFile: '' });
  await settled();
  expect(draft()).toEqual([undefined, undefined]);
  expect([...sentBefore]).toEqual([1]);
});
