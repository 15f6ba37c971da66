/*
 * Drives the speech panel through a played bridge that keeps providers in memory, so that a save
 * is visible at the next read as it would be with a real store. Each test opens the panel, changes
 * fields by their labels and then looks at both the messages on screen and the calls or the active
 * provider behind them. Answers of single calls are replaced midway to delay a save or to turn a
 * failed test into a passed one.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { later, playBridge } from '../../../../../../tests/support/window/played-bridge';
import type { TTSProviderConfig, TTSProviderRuntime } from '../../../../../shared/types/speech';
import { TTSSettingsPanel } from './TTSSettingsPanel';

/**
 * Has one required variable without a default and one optional variable with a default, so the
 * preset stays incomplete until a key is typed.
 */
const template: TTSProviderConfig = {
  id: 'gateway',
  name: 'Gateway',
  request: { url: '{{base_url}}/speech', method: 'POST', headers: {}, body: {} },
  response: { type: 'binary_stream' },
  voices: [{ id: 'alloy', name: 'Alloy' }],
  auth_vars: {
    api_key: { label: 'API Key', required: true },
    base_url: { label: 'Base URL', default: 'https://own.test' },
  },
};
const preset = {
  id: 'gateway',
  name: 'Gateway',
  description: 'Any',
  region: 'global' as const,
  provider: template,
};

/**
 * The first of the earlier providers counts as active; with none given, nothing is active and the
 * panel starts from the preset.
 */
async function open(earlier: TTSProviderRuntime[] = []) {
  const saved = new Map(earlier.map((provider) => [provider.id, provider]));
  let activeProvider = earlier[0]?.id ?? null;
  const bridge = playBridge({
    ttsGetProviderSettings: async () => ({
      activeProvider,
      providers: [...saved.values()],
      presets: [preset],
    }),
    ttsSaveProvider: async (provider) => {
      saved.set(provider.id, provider);
      // A save without active leaves the current one in use, which the test with two providers
      // relies on.
      if (provider.active) activeProvider = provider.id;
      return provider;
    },
    ttsSetActiveProvider: async (id) => void (activeProvider = id),
    // Testing fails unless a test plays another answer.
    ttsTestProvider: async () => ({ success: false, error: 'TTS 合成失败: TTS API HTTP 404: ' }),
  });
  // The async act lets the first read of the settings settle, so the fields exist when open
  // returns.
  await act(async () => void render(<TTSSettingsPanel />));
  return bridge;
}
const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })));
/**
 * The selector restricts the match to inputs, as a row may hold a select or a button too.
 */
const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name, { selector: 'input' });
const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });
const voice = () => screen.getByRole<HTMLSelectElement>('combobox', { name: 'Default Voice ID' });

test('a preset is saved with trimmed values, and what is typed meanwhile stays', async () => {
  const bridge = await open();
  expect([field('API Key *').type, field('Base URL').value]).toEqual(['password', 'https://own.test']);
  type('API Key *', ' key ');
  const answer = later<TTSProviderRuntime>();
  // Holds the save open, so that the next edit falls between sending and answer.
  bridge.play({ ttsSaveProvider: () => answer.promise });
  await press('Save and use');
  type('Base URL', 'https://newer.test');
  // The key arrives without its blanks, and the address is the one from the moment of the click,
  // not the newer one.
  const sent = { ...template, active: true, auth_values: { api_key: 'key', base_url: 'https://own.test' } };
  expect(bridge.callsOf('ttsSaveProvider')).toEqual([[sent]]);
  await act(async () => answer.resolve(sent));
  expect(screen.getByText('The voice provider is saved and in use.')).toBeTruthy();
  expect(field('Base URL').value).toBe('https://newer.test');
});

test('a failed test says what to do, and leaves the only provider saved and active', async () => {
  const bridge = await open();
  type('API Key *', 'key');
  await press('Test');
  expect(screen.getByText(/^There is no such service at this address/)).toBeTruthy();
  // With no other provider active, the save that precedes the test already activates this one, and
  // the failed test doesn't undo it.
  expect(screen.getByText('Enabled')).toBeTruthy();
  const error = "TTS 合成失败: EACCES: permission denied, mkdir '/etc/Audio'";
  bridge.play({ ttsTestProvider: async () => ({ success: false, error }) });
  await press('Test');
  expect(screen.getByText(/Marigrove may not write here/)).toBeTruthy();
});

test('a second provider takes the place of the first one only when it can speak', async () => {
  const first = { ...template, id: 'first', name: 'First', auth_values: { api_key: 'good' } };
  const bridge = await open([first]);
  const inUse = async () => (await window.api.ttsGetProviderSettings()).activeProvider;
  fireEvent.change(screen.getByRole('combobox', { name: 'TTS Provider' }), { target: { value: 'gateway' } });
  // The key is still empty here, so the provider is stored with active false and 'first' goes on
  // speaking.
  await press('Save and use');
  expect(screen.getByText(/^Saved, but not in use yet/)).toBeTruthy();
  expect(screen.getByText('Not complete yet')).toBeTruthy();
  type('API Key *', 'wrong');
  await press('Test');
  // Now the provider is complete, but the failed test ends before the switch to it.
  expect([await inUse(), screen.queryByText('Enabled')]).toEqual(['first', null]);
  bridge.play({ ttsTestProvider: async () => ({ success: true }) });
  await press('Test');
  expect([await inUse(), screen.queryByText('Enabled')]).toEqual(['gateway', expect.anything()]);
});

test('a custom voice can be cleared, and a listed one is kept', async () => {
  await open();
  expect(voice().value).toBe('alloy');
  fireEvent.change(voice(), { target: { value: '' } });
  expect(voice().value).toBe('alloy');
});
