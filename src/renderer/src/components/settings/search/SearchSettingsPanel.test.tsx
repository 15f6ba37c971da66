/*
 * Runs the search settings panel against a played bridge whose provider list changes with each
 * save. The tests cover saving, clearing, testing, masking, and undoing a deletion, mostly by
 * checking which calls reached the bridge. Helpers find a card by its region name, since the cards
 * share their button labels.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import { replaceById } from '../../../../../shared/replace-by-id';
import type { SearchProviderConfig } from '../../../../../shared/types/settings';
import { maskKey } from './mask-key';
import { SearchSettingsPanel } from './SearchSettingsPanel';

/**
 * A provider is enabled exactly when it has a key, so leaving out the key gives the record
 * expected after a key is cleared.
 */
const provider = (id: 'exa' | 'brave' | 'jina', apiKey = ''): SearchProviderConfig => ({
  id,
  name: id,
  providerType: id,
  baseURL: `https://${id}.test`,
  apiKey,
  enabled: apiKey !== '',
  isDefault: false,
});

async function open() {
  // Only exa starts with a key, while the default set below is brave, which has none yet.
  let providers = [provider('exa', 'abcd1234efgh5678'), provider('brave'), provider('jina')];
  const bridge = playBridge({
    searchGetProviders: async () => ({ providers, defaultProviderId: 'brave', descriptions: {} }),
    searchSaveProvider: async (saved) => {
      providers = replaceById(providers, saved);
      return { success: true };
    },
    searchDeleteProvider: async () => ({ success: true }),
    searchSetDefault: async () => ({ success: true }),
    searchTestProvider: async () => ({ success: false, message: 'Authentication failed: HTTP 401' }),
  });
  // Waiting inside act lets the first load finish before a test looks for cards.
  await act(async () => void render(<SearchSettingsPanel />));
  return bridge;
}
const card = (name: string) => within(screen.getByRole('region', { name }));
const press = (name: string, button: string) =>
  act(async () => fireEvent.click(card(name).getByRole('button', { name: button })));
const keyField = (name: string) => card(name).getByLabelText<HTMLInputElement>(`${name} API Key`);
const type = (name: string, value: string) => fireEvent.change(keyField(name), { target: { value } });

test('a save stores one card, trimmed, and keeps the keys typed into the others', async () => {
  const bridge = await open();
  // Typed but not saved, to show that saving brave leaves this draft alone.
  type('jina', 'later');
  type('brave', ' key\t');
  await press('brave', 'Save');
  expect(bridge.callsOf('searchSaveProvider')).toEqual([[provider('brave', 'key')]]);
  expect(bridge.callsOf('searchSetDefault')).toEqual([['brave']]); // starred before it had a key
  expect(card('brave').getByText('Configured')).toBeTruthy();
  expect(keyField('jina').value).toBe('later');
  await press('jina', 'Save');
  expect(bridge.callsOf('searchSaveProvider')[1]).toEqual([provider('jina', 'later')]);
  // Saving jina makes no second call, so the default stays where it was.
  expect(bridge.callsOf('searchSetDefault')).toHaveLength(1);
});

test('a key that is cleared works until that is saved, and none is ever shown', async () => {
  const bridge = await open();
  await press('exa', 'Edit');
  // Clearing the field changes only the draft; the stored key still counts.
  type('exa', '');
  expect(card('exa').getByText('Configured')).toBeTruthy();
  type('exa', ' fresh-and-secret ');
  // The mask still shows the stored key, not the one being typed.
  expect(card('exa').getByText('API Key: abcd...5678')).toBeTruthy();
  await press('exa', 'Test');
  // The key is tested without the spaces around it, and before any save.
  expect(bridge.callsOf('searchTestProvider')).toMatchObject([[{ apiKey: 'fresh-and-secret' }]]);
  expect(card('exa').getByText(/^The provider refuses this key/)).toBeTruthy();
  // A further edit must remove the refusal, which was about the previous key.
  type('exa', 'another');
  expect(card('exa').queryByText(/refuses/)).toBeNull();
  // Saving an empty field is allowed here because a key is stored, and it removes that key and
  // disables the provider.
  type('exa', '');
  await press('exa', 'Save');
  expect(bridge.callsOf('searchSaveProvider')).toEqual([[provider('exa')]]);
  expect(card('exa').queryByText('Configured')).toBeNull();
});

// Eleven characters are too few to show any part; from twelve on, the first four and last four
// appear.
test.each([
  ['12345678901', '...'],
  ['123456789012', '1234...9012'],
])('of the key %s is shown %s', (key, shown) => expect(maskKey(key)).toBe(shown));

test('a provider that was deleted by mistake comes back with its key', async () => {
  const notice = vi.spyOn(toast, 'success');
  const bridge = await open();
  await press('exa', 'Delete');
  expect([screen.queryByRole('region', { name: 'exa' }), notice.mock.calls.length]).toEqual([null, 1]);
  // The undo button is reached through the options passed to the toast, because no toaster is
  // rendered in this test.
  const undo = notice.mock.calls[0]?.[1]?.action as unknown as { onClick: () => void };
  await act(async () => undo.onClick());
  // The record returns with its full key, not the masked form.
  expect(bridge.callsOf('searchSaveProvider')).toEqual([[provider('exa', 'abcd1234efgh5678')]]);
  expect(card('exa').getByText('Configured')).toBeTruthy();
});
