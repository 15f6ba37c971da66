/*
 * Checks that the two deliverable hooks keep their results while text streams and follow file
 * moves. A one-message conversation is opened and shown, both hooks are rendered on it, and file
 * events fired through the played bridge reach the shared record of moves once `followFiles` has
 * subscribed. Each step builds on the moves recorded before it, so their order matters.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../tests/support/window/played-bridge';
import { appendTextDelta } from '../../../../shared/answer-parts';
import type { ChatMessage } from '../../../../shared/types/messages';
import { changeConversation, openConversation, showConversation } from './open-conversations';
import { followFiles, useDeliverables, useMessageDeliverables } from './useDeliverables';
import { openFilePreview, useFilePreviewState } from './useFilePreviewState';

const write = (path: string): ChatMessage['parts'][number] => ({
  type: 'tool_call',
  name: 'write_file',
  callId: path,
  args: '{}',
  status: 'done',
  result: JSON.stringify({ path }),
});
const messages: ChatMessage[] = [
  { id: 'a', role: 'assistant', createdAt: 0, parts: [write('plan.md'), write('list.md')] },
];
const say = (text: string) =>
  changeConversation('c', ({ messages: [first] }) => ({
    messages: first ? [{ ...first, parts: appendTextDelta(first.parts, text) }] : [],
  }));

test('text that streams changes no deliverables, and moved files are followed wherever they go', () => {
  const bridge = playBridge();
  openConversation('c', { messages });
  showConversation('c');
  const stop = followFiles();
  const list = renderHook(useDeliverables);
  const byMessage = renderHook(useMessageDeliverables);
  const refs = () => list.result.current.map(({ sourceRef }) => sourceRef);
  const before = [list.result.current, byMessage.result.current];
  // Replaces the message object but adds no output call, so the selectors must return their
  // previous result. The `toBe` checks below prove identity, which equal contents alone would not.
  act(() => say('More '));
  expect([list.result.current, byMessage.result.current]).toEqual(before);
  expect(list.result.current).toBe(before[0]);
  expect(byMessage.result.current).toBe(before[1]);

  const move = (oldPath: string, path: string) =>
    act(() => bridge.fire('onVaultFileEvent', { type: 'move', itemType: 'file', oldPath, path }));
  openFilePreview('plan.md');
  move('plan.md', 'Archive/plan.md');
  expect(useFilePreviewState.getState().activePreviewFile).toBe('Archive/plan.md');
  expect(refs()).toEqual(['Archive/plan.md', 'list.md']);
  expect(byMessage.result.current.get('a')?.[0]?.sourceRef).toBe('Archive/plan.md');
  move('Archive/plan.md', 'Old/plan.md');
  expect(refs()).toEqual(['Old/plan.md', 'list.md']);
  // Back at its first path, the file must lose the override from `plan.md` to `Old/plan.md`, or
  // the list would still name the old place.
  move('Old/plan.md', 'plan.md');
  expect(refs()).toEqual(['plan.md', 'list.md']);

  move('list.md', 'Archive/list.md');
  // A new file at a former path ends the redirect to `Archive/list.md`, so the deliverable reads
  // `list.md` again.
  act(() => bridge.fire('onVaultFileEvent', { type: 'create', itemType: 'file', path: 'list.md' }));
  expect(refs()).toEqual(['plan.md', 'list.md']);
  act(stop);
});
