/*
 * Checks the saving of notes against a fake window.api, and the recognition of web addresses
 * against a table of texts. Each saving test installs its own api before the call, because the
 * saving code looks it up on window when it runs.
 */
import { expect, test, vi } from 'vitest';

import { isWebAddress, saveQuickNote } from './save-quick-note';

test('a quick note never replaces another one of the same second', async () => {
  const files: Record<string, string> = {};
  const api = {
    // A stored path answers without an error, which means the name is taken; ENOENT means it is
    // free.
    readFileContent: async (path: string) =>
      path in files ? { content: files[path] } : { content: '', error: 'ENOENT: no such file' },
    writeFile: async (path: string, content: string) => void (files[path] = content),
  };
  Object.assign(window, { api });
  const now = new Date('2026-03-04T05:06:07.890Z');
  for (const text of ['one', 'two', 'three']) await saveQuickNote(text, 'Inbox', now);
  expect(files).toEqual({
    'Inbox/2026-03-04T05-06-07.md': 'one',
    'Inbox/2026-03-04T05-06-07-2.md': 'two',
    'Inbox/2026-03-04T05-06-07-3.md': 'three',
  });
});

test('an inbox that is no folder is reported, not tried for ever', async () => {
  // The mock gives this answer for whatever path is asked, so a search that took it for a taken
  // name would never end.
  const readFileContent = vi.fn().mockResolvedValue({ content: '', error: 'ENOTDIR: not a directory' });
  Object.assign(window, { api: { readFileContent } });
  await expect(saveQuickNote('one', 'list.md')).rejects.toThrow('ENOTDIR');
});

test.each([
  ['https://example.org/a?b=1', true],
  ['HTTP://EXAMPLE.ORG', true],
  ['https://example.org and more', false],
  ['see https://example.org', false],
  ['https://', false],
])('%j is a lone web address: %s', (text, expected) => expect(isWebAddress(text)).toBe(expected));
