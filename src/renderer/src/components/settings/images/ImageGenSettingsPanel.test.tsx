/*
 * Checks the image provider settings through the rendered panel and a played bridge. Each test
 * opens the panel with the same three providers, finds a card by its region name and compares the
 * calls that reached the bridge. Answers that are held back with later allow typing or clicking
 * while a save is still under way.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { expect, test } from 'vitest';

import { later, playBridge } from '../../../../../../tests/support/window/played-bridge';
import { playedProvider } from '../../../../../../tests/support/window/played-settings';
import type { BridgeApi } from '../../../../../bridge/api';
import type { EditOutcome } from '../../../../../shared/types/outcome';
import type { ImageProviderConfig } from '../../../../../shared/types/settings';
import { ImageGenSettingsPanel } from './ImageGenSettingsPanel';

/**
 * A provider with an address of its own but no key, hence not active. The fields in more come last
 * and win; the expected calls are built with it too.
 */
const own = (id: string, more: Partial<ImageProviderConfig> = {}): ImageProviderConfig => ({
  id,
  name: id,
  providerId: '',
  baseURL: 'https://own.test',
  apiKey: '',
  defaultModel: 'm',
  providerType: 'openai-compatible',
  active: false,
  ...more,
});
/** As the main process lists a linked provider: with the key that it borrows. */
const linked = own('linked', {
  providerId: 'llm',
  baseURL: 'https://llm.test/v1',
  apiKey: 'sk',
  active: true,
});

/**
 * Gives one card without a key, one that is ready, and one that borrows its key and is the
 * default. Members passed in replace the played answers, and act is awaited so that the list is
 * loaded before a test goes on.
 */
async function open(members: Partial<BridgeApi> = {}) {
  const bridge = playBridge({
    imageGetProviders: async () => ({
      providers: [own('new'), own('ready', { apiKey: 'k', active: true }), linked],
      defaultProviderId: 'linked',
      descriptions: {},
      globalProviders: [playedProvider('llm')],
    }),
    imageSaveProvider: async () => ({ success: true }),
    imageSetDefault: async () => ({ success: true }),
    imageTestProvider: async () => ({ success: true, message: '' }),
    ...members,
  });
  await act(async () => void render(<ImageGenSettingsPanel />));
  return bridge;
}
const card = (name: string) => within(screen.getByRole('region', { name }));
/**
 * Buttons of the same name can occur more than once in a card; place picks one, the first by
 * default.
 */
const press = (name: string, button: string, place = 0) =>
  act(async () => fireEvent.click(card(name).getAllByRole('button', { name: button })[place]!));
/**
 * The label only has to end in API Key, and the selector limits the match to the input itself.
 */
const keyField = (name: string) =>
  card(name).getByLabelText<HTMLInputElement>(/API Key$/, { selector: 'input' });
/**
 * Replaces the whole value in one change; it does not type letter by letter.
 */
const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });

test('a card saves itself alone, and keeps what is typed meanwhile', async () => {
  const answer = later<EditOutcome>();
  const bridge = await open({ imageSaveProvider: () => answer.promise });
  await press('ready', 'Edit');
  // Stays unsaved to the end: it must not slip into the saves of the other two cards.
  type(keyField('ready'), 'half a k');
  type(keyField('new'), ' typed ');
  // A typed key does not make a card ready before it is stored.
  expect(card('new').queryByText('Ready')).toBeNull();
  await press('new', 'Save');
  // Typed while the first save is still waiting for its answer, so that save must carry the older
  // text.
  type(keyField('new'), 'newer');
  await act(async () => answer.resolve({ success: true }));
  await press('linked', 'Save');

  // The key is saved without its blanks and makes the provider active. The linked card is saved
  // with an empty key, so the borrowed 'sk' is not stored as its own.
  expect(bridge.callsOf('imageSaveProvider')).toEqual([
    [own('new', { apiKey: 'typed', active: true })],
    [{ ...linked, apiKey: '' }],
  ]);
  // Only the card that is the default already sets the default again when it is saved.
  expect(bridge.callsOf('imageSetDefault')).toEqual([['linked']]);
  expect(keyField('new').value).toBe('newer');
  // Dropping the newer text leaves the state that was stored, which has a key and is therefore
  // ready.
  await press('new', 'Cancel');
  expect(card('new').getByText('Ready')).toBeTruthy();
});

test('"Cancel" drops what was typed', async () => {
  const bridge = await open();
  await press('ready', 'Edit');
  type(card('ready').getByRole('textbox', { name: 'Model' }), 'half a m');
  await press('ready', 'Cancel');
  // Saving after the cancel shows what the card now holds: the stored provider, with no trace of
  // the half-typed model.
  await press('ready', 'Save');
  expect(bridge.callsOf('imageSaveProvider')).toEqual([[own('ready', { apiKey: 'k', active: true })]]);
});

test('a key of blanks makes no card ready', async () => {
  const bridge = await open();
  type(keyField('new'), '  ');
  await press('new', 'Save');
  // The blanks are trimmed to an empty key, so the saved provider equals the one from the start
  // and stays inactive.
  expect(bridge.callsOf('imageSaveProvider')[0]).toEqual([own('new')]);
  expect(card('new').queryByText('Ready')).toBeNull();
});

test('the default is stored at once, and goes back when that fails', async () => {
  const bridge = await open();
  // Gives the pressed button or null, so being the default is read from the pressed state.
  const isDefault = (name: string) =>
    card(name).queryByRole('button', { name: 'Set as default', pressed: true });
  await press('ready', 'Set as default');
  expect(bridge.callsOf('imageSetDefault')).toEqual([['ready']]);
  // From here on storing the default fails, while the earlier success for 'ready' stands.
  bridge.play({ imageSetDefault: async () => ({ success: false, message: 'disk full' }) });
  await press('new', 'Set as default');
  // After the failure the mark is back on 'ready', the last default that was stored.
  expect([isDefault('ready') !== null, isDefault('new')]).toEqual([true, null]);
});

test('a source that was picked is none until it is saved, and leaves the own key alone', async () => {
  const bridge = await open();
  const source = (name: string) => card(name).getByRole<HTMLSelectElement>('combobox');
  type(source('new'), 'llm');
  expect([card('new').queryByText('Ready'), card('new').getByText('Not saved yet') !== null]).toEqual([
    null,
    true,
  ]);
  type(source('ready'), 'llm');
  await press('ready', 'Edit');
  await press('ready', 'Test');
  // A test uses the source as picked, unsaved: address and key come from the provider 'llm', not
  // from the card.
  expect(bridge.callsOf('imageTestProvider')).toMatchObject([
    [{ id: 'ready', providerId: 'llm', baseURL: 'https://llm.test/v1', apiKey: 'sk' }],
  ]);
  // Back to no source. The save that follows must hold the card's own address and its key 'k', not
  // the borrowed ones.
  type(source('ready'), '');
  await press('ready', 'Save');
  expect(bridge.callsOf('imageSaveProvider')).toEqual([[own('ready', { apiKey: 'k', active: true })]]);

  await press('new', 'Save');
  // A linked provider is saved with the link alone: its own address stays and the key stays empty,
  // yet it counts as active.
  expect(bridge.callsOf('imageSaveProvider')[1]).toEqual([own('new', { providerId: 'llm', active: true })]);
  expect(card('new').getByText('Ready')).toBeTruthy();
});

test('two clicks on Add add one provider, and no typed key is lost by that', async () => {
  const bridge = await open();
  // An unsaved key in another card, which has to outlast the adding of a provider.
  type(keyField('new'), 'typed');
  fireEvent.click(screen.getByRole('button', { name: 'Add Custom Image Provider' }));
  type(screen.getByRole('textbox', { name: 'Provider Name' }), 'Mine');
  type(screen.getByRole('textbox', { name: 'API Endpoint (Base URL)' }), 'https://mine.test ');
  const add = screen.getByRole('button', { name: 'Add' });
  // The cards have API Key fields as well, so the search is narrowed to the form around the Add
  // button.
  const form = within(add.closest('form')!);
  type(form.getByLabelText('API Key', { selector: 'input' }), 'k');
  const answer = later<EditOutcome>();
  // The answer is held back so that the second click falls into the running save.
  bridge.play({ imageSaveProvider: () => answer.promise });
  await act(async () => fireEvent.click(add));
  await act(async () => fireEvent.click(add));
  await act(async () => answer.resolve({ success: true }));
  // No model was typed, yet one is expected in the saved provider; the address is expected without
  // its trailing blank.
  const added = {
    name: 'Mine',
    baseURL: 'https://mine.test',
    apiKey: 'k',
    defaultModel: 'dall-e-3',
    active: true,
  };
  expect(bridge.callsOf('imageSaveProvider')).toMatchObject([[added]]);
  expect(card('Mine').getByText('Custom')).toBeTruthy();
  expect(keyField('new').value).toBe('typed');
});

test('a double click on Delete takes one card, not the one that moves up as well', async () => {
  const bridge = await open({ imageDeleteProvider: async () => ({ success: true }) });
  await press('ready', 'Delete');
  // A detail of 2 marks the second click of a double click. By then the first card is gone and
  // 'linked' has moved into its place, so the click lands on a card it was not meant for.
  await act(async () =>
    fireEvent.click(card('linked').getByRole('button', { name: 'Delete' }), { detail: 2 }),
  );
  expect(bridge.callsOf('imageDeleteProvider')).toEqual([['ready']]);
});
