/*
 * Checks that `useImageData` shares loaded images between components and loads them again once
 * they are forgotten.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { forgetImages } from '../../../../lib/image-cache';
import { toEmbedAddress } from '../../obsidian-embed';
import { useImageData } from './use-image-data';

test('an image is loaded once, and again when its file has changed or another vault was opened', async () => {
  const loads: string[] = [];
  vi.stubGlobal('api', {
    resolveObsidianImagePath: async (_note: string, link: string) => `/vault/${link}`,
    // `push` returns the new length, so the number after the path tells how many loads there have
    // been.
    imageGetData: async (path: string) => `${path} ${loads.push(path)}`,
  });
  const show = () => renderHook(() => useImageData(toEmbedAddress('my chart.png'), 'Note.md'));
  const { result: image } = show();
  await waitFor(() => expect(image.current.data).toBe('/vault/my chart.png 1'));
  act(() => forgetImages('Note.md'));
  const { result: other, unmount } = show();
  // Still 1: forgetting another file keeps the image, and a second hook causes no new load.
  expect(other.current.data).toBe('/vault/my chart.png 1');
  unmount();

  // The folder differs from the resolved path; the same file name is enough to make the mounted
  // hook reload.
  act(() => forgetImages('Attachments/my chart.png'));
  await waitFor(() => expect(image.current.data).toBe('/vault/my chart.png 2'));
  act(() => forgetImages());
  await waitFor(() => expect(image.current.data).toBe('/vault/my chart.png 3'));
});
