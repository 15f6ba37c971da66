import { act, fireEvent, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../../tests/support/window/played-bridge';
import { useChatSession } from '../../../hooks/chat/useChatSession';
import { AIService } from '../../../services/AIService';
import { keepDraft, readDraft } from '../../../services/drafts';
import { createAttachment } from '../input/attachments/create-attachment';
import { PanelComposer } from './PanelComposer';

const aiService = new AIService({ providerId: 'p', modelId: 'm' });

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

test('the first message of a conversation stays in the draft, with its files, until the program has it', async () => {
  const arrived = later<void>();
  window.internal.keepDrafts = () => arrived.promise;
  const bridge = playBridge();
  const settled = () => act(() => new Promise<void>((resolve) => setTimeout(resolve)));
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
  expect(bridge.callsOf('aiStreamChat')).toHaveLength(1);
  expect(draft()).toEqual(['Where does it grow?', files]); // the page may be reloaded now
  arrived.resolve();
  await settled();
  expect(draft()).toEqual([undefined, undefined]);
});
