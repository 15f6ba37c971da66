/*
 * Renders the preview panel over a played bridge whose file reads stay open until a test answers
 * them. That makes the order of answers part of each test: a late one, a failed one or an empty
 * one can come at a chosen moment. The tabs are fixed props, so opening a note shows as a call of
 * the select mock, and a renamed note shows in the store instead.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../../tests/support/window/played-bridge';
import {
  closeAllFilePreview,
  openFilePreview,
  useFilePreviewState,
} from '../../../hooks/chat/useFilePreviewState';
import { FilePreviewPanel } from './FilePreviewPanel';

type Answer = { content: string; error?: string };
/**
 * Calls of readFileContent in the order in which they came; a test picks one by its index and
 * answers it when it likes.
 */
const reads: { path: string; answer: (answer: Answer) => Promise<void> }[] = [];
const select = vi.fn();

beforeEach(() => {
  // Emptied in place, because the bridge and the tests hold the same array.
  reads.length = 0;
  select.mockClear();
  playBridge({
    readFileContent: (path) => {
      const { promise, resolve } = later<Answer>();
      // Resolving inside an async act lets React draw the result before the test goes on.
      reads.push({ path, answer: (answer) => act(async () => resolve(answer)) });
      return promise;
    },
    // "Plan" is the one note that exists; any other target resolves to null, as a missing note.
    resolveNotePath: async (target) => (target === 'Plan' ? 'Projects/Plan.md' : null),
  });
});

const tabs = ['a/b.md', 'tool.py'].map((filePath) => ({ filePath, fileName: filePath.split('/').at(-1)! }));
const panel = (activeFilePath: string | null, refreshTrigger = 0, isConversationNeeded = false) => (
  <FilePreviewPanel
    tabs={tabs}
    activeFilePath={activeFilePath}
    onSelectTab={select}
    onCloseTab={() => {}}
    onCloseAll={() => {}}
    refreshTrigger={refreshTrigger}
    isConversationNeeded={isConversationNeeded}
  />
);

test('only the file in front is shown, whichever answer comes last', async () => {
  const { container, rerender } = render(panel('a/b.md'));
  await reads[0]!.answer({ content: '# First' });
  rerender(panel('a/b.md', 1));
  rerender(panel('tool.py', 1));
  expect(screen.getByRole('heading').textContent).toBe('First'); // until there is something else to show
  // Read 2 is that of tool.py. Read 1, the refresh of a/b.md, is answered after it and must not
  // replace it.
  await reads[2]!.answer({ content: 'print(1)' });
  await reads[1]!.answer({ content: '# Late' });
  expect(container.querySelector('pre')?.textContent).toBe('print(1)');

  rerender(panel(null, 1));
  expect(container.textContent).not.toContain('print');
  expect(reads.map(({ path }) => path)).toEqual(['a/b.md', 'a/b.md', 'tool.py']);
});

test('the tab of a note that was renamed unseen goes on with its present name', async () => {
  window.internal.findMovedNote = async (path) => (path === 'a/b.md' ? 'a/c.md' : null);
  openFilePreview('a/b.md');
  render(panel('a/b.md'));
  // The ENOENT in this message is what makes the panel look for the present path of the note.
  await reads[0]!.answer({ content: '', error: "ENOENT: no such file or directory, open 'a/b.md'" });
  const { previewTabs, activePreviewFile } = useFilePreviewState.getState();
  expect([previewTabs, activePreviewFile]).toEqual([[{ filePath: 'a/c.md', fileName: 'c.md' }], 'a/c.md']);
  // The store outlives the test, so its tabs are cleared for the next one.
  closeAllFilePreview();
});

test('a file that cannot be read says why, and can be tried again', async () => {
  const { container } = render(panel('a/b.md'));
  await reads[0]!.answer({ content: '', error: 'Path outside vault' });
  expect(container.textContent).toContain('lies outside the vault and cannot be shown here');
  fireEvent.click(screen.getByLabelText('Refresh'));
  // The button stays disabled while the second read is open.
  expect(screen.getByLabelText('Refresh')).toHaveProperty('disabled', true);
  await reads[1]!.answer({ content: '' });
  expect(container.textContent).toContain('This file is empty');
});

test('a wiki link opens its note as a tab', async () => {
  render(panel('a/b.md'));
  await reads[0]!.answer({ content: '---\ntags: [x]\n---\n[[Plan]] and [[Nowhere]]' });
  expect(screen.getByText('Properties')).toBeTruthy();
  await act(async () => screen.getByText('Nowhere').click());
  await act(async () => screen.getByText('Plan').click());
  // "Nowhere" was clicked first, yet the list holds one call: a missing note must not open a tab.
  expect(select.mock.calls).toEqual([['Projects/Plan.md']]);
});

test('Escape and a question of the agent lead from the full view back to the conversation', () => {
  const { rerender } = render(panel('a/b.md'));
  const maximize = () => fireEvent.click(screen.getByLabelText('Maximize'));
  maximize();
  fireEvent.keyDown(screen.getByRole('dialog', { name: 'b.md' }), { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
  maximize();
  // The last argument says that the conversation is needed, which has to end the full view without
  // a key.
  rerender(panel('a/b.md', 0, true));
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('Escape leaves the full view also after a link in it was followed, which is gone then', async () => {
  const { rerender } = render(panel('a/b.md'));
  await reads[0]!.answer({ content: '[[Plan]]' });
  fireEvent.click(screen.getByLabelText('Maximize'));
  screen.getByText('Plan').focus();
  rerender(panel('tool.py'));
  // The new text replaces the one with the focused link, and the browser then drops the focus to
  // the body.
  await reads[1]!.answer({ content: 'print(1)' });
  // Sent to whatever has the focus now: on the body it would not reach the key handler of the
  // panel, so this also proves that the panel took the focus.
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
});
