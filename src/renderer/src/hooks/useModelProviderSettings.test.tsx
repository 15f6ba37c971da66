/*
 * Calls the handlers as the settings would and compares the notices, the dialogs and the shared
 * model lists. The lists live outside the hook, in `useModelLists`, so the tests read them there.
 * Handlers are taken from `settings.current` anew after each change of state, because they belong
 * to the render that created them.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import {
  playedModel,
  playedProvider,
  type PlayedSettings,
  playSettings,
} from '../../../../tests/support/window/played-settings';
import { useModelLists } from '../services/model-lists';
import { useModelProviderSettings } from './useModelProviderSettings';

const text = {
  modelUpdated: 'updated',
  modelKeepOne: 'keep one',
  modelDeleted: 'deleted',
  modelSetDefault: 'default',
  modelDuplicated: 'duplicated',
};
let store: PlayedSettings;
/**
 * Success and error go to the same mock, so their order can be checked and an unexpected notice
 * shows up.
 */
const notices = vi.fn<(notice: unknown, more?: unknown) => string>();

beforeEach(() => {
  store = playSettings({
    providers: [playedProvider('p')],
    models: [playedModel('a', 'p'), playedModel('b', 'p')],
    defaultModelId: 'a',
  });
  notices.mockReset();
  vi.spyOn(toast, 'success').mockImplementation(notices);
  vi.spyOn(toast, 'error').mockImplementation(notices);
});
const open = () => renderHook(() => useModelProviderSettings(text)).result;

test('another model becomes the default when that is deleted, until "Undo"; the last one stays', async () => {
  const settings = open();
  // The second call does not wait for the first, yet it has to find `b` as the last model and keep
  // it.
  settings.current.handleDeleteModel('a');
  settings.current.handleDeleteModel('b');
  await waitFor(() => expect(notices.mock.calls.map(([notice]) => notice)).toEqual(['deleted', 'keep one']));
  expect(useModelLists.getState()).toMatchObject({ models: [{ id: 'b' }], defaultModelId: 'b' });

  // The options of the first notice, `deleted`, carry the "Undo" button.
  const { action } = notices.mock.calls[0]![1] as { action: { onClick: () => void } };
  action.onClick();
  // Undo restores the default too, and `a` returns to its place before `b`.
  const before = { models: [{ id: 'a' }, { id: 'b' }], defaultModelId: 'a' };
  await waitFor(() => expect(useModelLists.getState()).toMatchObject(before));
});

test('a save that ends late closes its own dialog only', async () => {
  const settings = open();
  act(() => settings.current.handleAddProvider());
  // Begun in the dialog for a new provider, which is closed and opened again for `p` before the
  // save ends. The notice still says "Provider added", as the handler belongs to the earlier
  // render.
  let saved = settings.current.handleSaveProvider(playedProvider('q'), []);
  act(() => settings.current.setProviderDialogOpen(false));
  act(() => settings.current.handleEditProvider(playedProvider('p')));
  await act(() => saved);
  expect(settings.current).toMatchObject({ providerDialogOpen: true, editingProvider: { id: 'p' } });

  // This save starts in the dialog that is open now, so it may close it.
  saved = settings.current.handleSaveProvider(playedProvider('p'), []);
  await act(() => saved);
  expect(settings.current.providerDialogOpen).toBe(false);
  expect(notices.mock.calls).toEqual([['Provider added'], ['Provider updated']]);
});

test('what cannot be stored leaves the dialog open and tells the person', async () => {
  const settings = open();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  window.api.saveModels = () => Promise.reject(new Error('The disk is full'));
  act(() => settings.current.setModelFetchDialogOpen(true));
  await act(() => settings.current.handleAddModelsFromProvider('p', [{ modelId: 'x', name: 'X' }]));
  expect(settings.current.modelFetchDialogOpen).toBe(true);
  expect(notices).toHaveBeenCalledExactlyOnceWith(expect.any(String), { description: 'The disk is full' });
  // The lists in the window must not run ahead of those that were stored.
  expect(useModelLists.getState().models).toEqual(store.models);
});
