/*
 * Plays one visit to the companion settings against a bridge that keeps the stored configuration
 * in a variable. The test follows what is merely changed, what is written, and what is lost when
 * the panel closes. Its steps build on each other, so their order matters.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import { playedModel } from '../../../../../../tests/support/window/played-settings';
import { DEFAULT_PET_CONFIG } from '../../../../../shared/default-settings';
import type { PetConfig } from '../../../../../shared/types/settings';
import { useModelLists } from '../../../services/model-lists';
import { CompanionSettingsPanel } from './CompanionSettingsPanel';

test('waking the pet stores at once all that is shown, the other controls wait for Save', async () => {
  // The notice after saving ends by a timer, which the test moves on by hand below.
  vi.useFakeTimers();
  // The pet type and the imported path are there to be dropped: what the panel writes starts from
  // the defaults.
  let stored: PetConfig = { ...DEFAULT_PET_CONFIG, petType: 'codex', importedPetPaths: ['/moss'] };
  const bridge = playBridge({
    petGetConfig: async () => stored,
    petSetConfig: async (config) => {
      stored = { ...stored, ...config };
      return true;
    },
  });
  useModelLists.setState({ models: [playedModel('a', 'p')] });
  const open = () => act(async () => void render(<CompanionSettingsPanel />));
  await open();
  const smart = screen.getByRole<HTMLButtonElement>('switch', { name: /smart companion/ });
  expect([smart.disabled, screen.queryByText(/^The companion needs a second model/) !== null]).toEqual([
    true,
    true,
  ]);

  // With a second model the switch can be used, without opening the panel again.
  await act(async () => useModelLists.setState({ models: [playedModel('a', 'p'), playedModel('b', 'p')] }));
  fireEvent.click(smart);
  expect(screen.getByText('Not saved yet')).toBeTruthy();
  cleanup(); // another tab
  await open();
  const switches = screen.getAllByRole('switch', { checked: false });
  // Both switches are off again, as the change went with the closed panel. The first is for the
  // pet, the second for the companion.
  expect([switches.length, screen.queryByText('Not saved yet')]).toEqual([2, null]);
  fireEvent.click(switches[1]!);
  fireEvent.change(screen.getByRole('combobox', { name: 'Companion Model' }), { target: { value: 'b' } });
  expect(bridge.callsOf('petSetConfig')).toEqual([]);
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Wake Pet' })));
  const shown = { ...DEFAULT_PET_CONFIG, enabled: true, companionEnabled: true, companionModelId: 'b' };
  // One call with everything shown, including the two changes that had waited.
  expect(bridge.callsOf('petSetConfig')).toEqual([[shown]]);

  // Changed behind the panel's back, so "Save" must read again and not write `enabled: true` from
  // its own copy.
  stored = { ...stored, enabled: false }; // by the button beside the companion
  const save = screen.getByRole('button', { name: 'Save' });
  await act(async () => fireEvent.click(save));
  expect([bridge.callsOf('petSetConfig').at(-1), save.textContent]).toEqual([
    [{ ...shown, enabled: false }],
    'Companion settings saved.',
  ]);
  await act(() => vi.advanceTimersByTimeAsync(2000));
  expect(save.textContent).toBe('Save');
  vi.useRealTimers();
});
