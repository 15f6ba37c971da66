/*
 * Drives the settings view through adding, editing and removing model providers, and compares what
 * the window shows with what the app's API returns. One app and one model endpoint serve both
 * tests, so the second begins with what the first leaves stored. The helpers find controls by
 * their accessible names and wait for dialogs to close before the stored lists are read.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';

import type { ModelConfig } from '../src/shared/types/settings';
import { type App, startApp } from './support/app';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { copySampleVault } from './support/sample-vault';

let model: ModelEndpoint;
let app: App;

beforeAll(async () => {
  model = await startModelEndpoint();
  // The app starts with a single model of a known name, so later lists read as this one followed
  // by what the test adds.
  const { models, ...settings } = modelSettings(model);
  const first = { ...models[0]!, name: 'First' };
  app = await startApp({ vault: copySampleVault(), settings: { ...settings, models: [first] } });
  await app.page.goto('http://app.localhost/?view=settings');
});
afterAll(() => model.close());

const press = (name: string) => app.page.locator(`aria/${name}[role="button"]`).click();
/**
 * Cards repeat the same button names, so the search first picks the list item whose heading equals
 * the card name exactly. "Played Small" therefore does not find "Played Small (Copy)".
 */
const pressIn = (card: string, name: string) =>
  app.page.locator(`::-p-xpath(//li[.//h4[.="${card}"]]//button[@aria-label="${name}"])`).click();
const tick = (name: string) => app.page.locator(`aria/${name}[role="checkbox"]`).click();
/**
 * Three clicks select the old text and Backspace removes it, so an empty text leaves the field
 * cleared. The new text goes in without a keydown and keyup for its letters.
 */
const type = async (field: string, text: string) => {
  await app.page.locator(field).click({ count: 3 });
  await app.page.keyboard.press('Backspace');
  if (text) await app.page.keyboard.sendCharacter(text);
};
const leaveDialog = async (by: 'Save' | 'Cancel') => {
  await press(by);
  await expect.poll(() => app.page.$('[role=dialog]')).toBeNull();
};
const storedModels = () => app.api('getModels');
const stored = async (name: string) => (await storedModels()).find((one) => one.name === name);

test('a person adds a provider with two models, changes them and removes everything again', async () => {
  await press('Providers');
  await press('Add Provider');
  await press('Custom');
  await type('aria/API Endpoint[role="textbox"]', model.url);
  // The endpoint refuses this key, and the same dialog must then accept the right one without
  // being opened again.
  await type('input[type=password]', 'wrong');
  await press('Test Connection');
  await app.page.locator('::-p-text(Auth failed \\(HTTP 401\\))').wait();
  await type('input[type=password]', model.apiKey);
  await press('Test Connection');
  await tick('played-small');
  await tick('played-large');
  await leaveDialog('Save');

  const [, provider] = await app.api('getProviders');
  expect(provider).toMatchObject({ name: 'Custom', baseURL: model.url, apiKey: model.apiKey });
  const [first, small, large] = await storedModels();
  expect([small, large]).toMatchObject([
    { providerId: provider!.id, modelId: 'played-small', contextWindow: 32_000 },
    { providerId: provider!.id, modelId: 'played-large', contextWindow: 128_000, supportsVision: true },
  ]);

  // The cloud account and the memory change these lists, too, without an event to the window.
  const managed: ModelConfig = { ...first!, id: 'cloud-m', name: 'Managed', isCloud: true };
  // Saved past the open window. If the window later wrote back an older list of its own, this
  // model would be lost and the last list check would fail.
  await app.api('saveModels', [...(await storedModels()), managed]);

  await press('Models');
  const contextWindow = 'aria/Context Window (tokens)[role="spinbutton"]';
  await pressIn('Played Small', 'Edit');
  // A lone minus is no number, so saving keeps the stored 32,000. The empty field further down
  // removes the value altogether.
  await type(contextWindow, '-');
  await leaveDialog('Save');
  expect(await stored('Played Small')).toHaveProperty('contextWindow', 32_000);
  await pressIn('Played Small', 'Edit');
  await type(contextWindow, '');
  await leaveDialog('Save');
  expect(await stored('Played Small')).not.toHaveProperty('contextWindow');

  await pressIn('Played Small', 'Duplicate');
  await pressIn('Played Small (Copy)', 'Set as Default');
  await expect.poll(() => app.api('getDefaultModelId')).toBe((await stored('Played Small (Copy)'))?.id);
  await press('Providers');
  // The provider takes its models with it, including the duplicate, which is the default at this
  // moment. The default must then fall back to the first model.
  await pressIn('Custom', 'Delete');
  await expect.poll(storedModels).toEqual([first, managed]);
  expect(await app.api('getDefaultModelId')).toBe(first?.id);
});

test('a test that ends after its dialog was closed says nothing to the next provider', async () => {
  // Does nothing until the endpoint runs the reply handler, which puts the real resolver here.
  // That is why the test waits for an open request before it goes on.
  let answer = () => {};
  model.replyTo(/^hi$/, () => new Promise((resolve) => (answer = () => resolve('Hello'))));
  await press('Providers');
  await pressIn('Played models', 'Edit');
  await press('Test Connection');
  await expect.poll(() => model.openRequests).toBe(1);
  await leaveDialog('Cancel');
  const focused = () => app.page.evaluate('document.activeElement.ariaLabel');
  await expect.poll(focused).toBe('Edit'); // focus returns to the button that opened the dialog
  await press('Add Provider');
  answer();
  // The window has received the answer once it sends its next request.
  await expect.poll(() => model.requests.at(-1)?.path).toBe('/models');
  await type('input[type=password]', 'sk');
  // A success text or a list of models to tick could come only from the test begun in the closed
  // dialog.
  expect(await app.page.$('::-p-text(Connected \\()')).toBeNull();
  expect(await app.page.$('[role=dialog] input[type=checkbox]')).toBeNull();
});
