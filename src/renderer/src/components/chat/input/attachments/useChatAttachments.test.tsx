/*
 * Runs the attachments hook against a played bridge, covering additions by both routes, clearing
 * after a send, and a vault path that cannot be read.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import { useChatAttachments } from './useChatAttachments';

test('a file is held once, whichever way it came, and only what was sent leaves with the message', async () => {
  // Backslashes and a trailing one, both of which must be normalised before paths can be compared.
  playBridge({ getConfig: async () => 'C:\\vault\\' as never });
  const { result } = renderHook(useChatAttachments);
  const paths = () => result.current.attachments.map(({ path, fullPath }) => [path, fullPath]);

  act(() => result.current.attachFile({ path: 'Notes/a.md' }));
  // Shortened to `Notes/a.md`, this file equals the one attached above and replaces it in place,
  // so two entries result from three additions.
  act(() => result.current.dropFiles(['C:\\vault\\Notes\\a.md', 'C:\\vault-old\\b.md']));
  await waitFor(() =>
    expect(paths()).toEqual([
      ['Notes/a.md', 'C:/vault/Notes/a.md'],
      ['C:/vault-old/b.md', 'C:/vault-old/b.md'],
    ]),
  );

  const sent = result.current.attachments;
  // Added after the `sent` snapshot was taken, as if during sending, so clearing by that list must
  // leave it.
  act(() => result.current.dropFiles(['/c.png']));
  await waitFor(() => expect(paths()).toHaveLength(3));
  act(() => result.current.clearAttachments(sent));
  expect(paths()).toEqual([['/c.png', '/c.png']]);
});

test('a file goes along also when the vault cannot be asked for', async () => {
  playBridge({ getConfig: () => Promise.reject(new Error('gone')) });
  const { result } = renderHook(useChatAttachments);
  act(() => result.current.attachFile({ path: 'Notes/a.md' }));
  // The failed read counts as an empty vault path, and the relative path then serves as the full
  // one.
  await waitFor(() => expect(result.current.attachments[0]?.fullPath).toBe('Notes/a.md'));
});
