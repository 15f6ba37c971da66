/*
 * Exercises the preview tab store through its functions, without rendering. The store is shared by
 * the module and not reset between tests: the second starts with the tabs left by the first, and
 * its count starts at 0 because the first reloads nothing.
 */
import { expect, test } from 'vitest';

import {
  closeFilePreview,
  openFilePreview,
  openWebPreview,
  refreshChangedPreview,
  useFilePreviewState,
} from './useFilePreviewState';

test('tabs are opened once, named after what they show, and closed one by one', () => {
  openFilePreview('notes/tea.md');
  openFilePreview('C:\\notes\\cake.md');
  openWebPreview('https://tea.example/black?x=1');
  openWebPreview('https://');
  openFilePreview('notes/tea.md');
  const tabs = () => {
    const { previewTabs, activePreviewFile } = useFilePreviewState.getState();
    return [activePreviewFile, ...previewTabs.map(({ fileName }) => fileName)];
  };
  expect(tabs()).toEqual(['notes/tea.md', 'tea.md', 'cake.md', 'tea.example', 'https://']);
  closeFilePreview('https://');
  closeFilePreview('notes/tea.md');
  expect(tabs()).toEqual([null, 'cake.md', 'tea.example']);
});

test('only a change of the file in view reloads it', () => {
  const reloads = () => useFilePreviewState.getState().previewRefreshTrigger;
  openFilePreview('/vault/notes/tea.md');
  // Only whole trailing path segments match: `/vault/notes/tea.md` does not end with `/a/tea.md`.
  for (const path of ['tea.md.bak', 'a/tea.md', 'cake.md']) refreshChangedPreview(path);
  expect(reloads()).toBe(0);
  refreshChangedPreview('notes/tea.md');
  expect(reloads()).toBe(1);
});
