/*
 * Operates the settings page like a person and compares what it shows with what a played server
 * received or what the program stored. The tests share one window, opened on the settings once,
 * and each starts by choosing its section there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';

import { type App, startApp } from './support/app';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { playServer, type PlayedAnswer } from './support/played-server';
import { copySampleVault } from './support/sample-vault';

let model: ModelEndpoint;
let app: App;
beforeAll(async () => {
  model = await startModelEndpoint();
  app = await startApp({ vault: copySampleVault(), settings: modelSettings(model) });
  await app.page.goto('http://app.localhost/?view=settings');
});
afterAll(() => model.close());

const press = (name: string) => app.page.locator(`aria/${name}[role="button"]`).click();
/**
 * Three clicks select what the field holds, so the new text replaces it. The text arrives in one
 * piece without key presses, as a paste would.
 */
const paste = async (field: string, text: string) => {
  await app.page.locator(field).click({ count: 3 });
  await app.page.keyboard.sendCharacter(text);
};
const seen = (text: string) => app.page.locator(`::-p-text(${text})`).wait();

test('an image service is added by its address and key, and its test says what is wrong', async () => {
  // The message is 300,000 characters long, four times 75,000, to see whether a huge error
  // stretches the page. The server hands out this same object each time, so changing its fields
  // below changes the next answer.
  const answer: PlayedAnswer = { status: 401, body: `{"error":{"message":"${'No. '.repeat(75_000)}"}}` };
  const { address, requests, close } = await playServer(() => answer);
  await press('Images');
  await press('Add Custom Image Provider');
  await paste('aria/Provider Name[role="textbox"]', 'Studio');
  // The blank before the address, and the one after the key below, imitate careless copying. The
  // exact header checked later shows that the key was trimmed.
  await paste('aria/API Endpoint (Base URL)[role="textbox"]', ` ${address}`);
  await paste('form:has(select) input[type=password]', 'image-key-1 ');
  await press('Add');
  await press('Edit');
  await press('Test');
  await seen('The provider refuses this key');
  expect(requests[0]?.headers.authorization).toBe('Bearer image-key-1');
  const page = 'document.querySelector("section section:last-of-type").getBoundingClientRect().height';
  expect(await app.page.evaluate(page)).toBeLessThan(600);

  // A web page with status 200 is still no image service, so success must depend on more than the
  // status.
  Object.assign(answer, { status: 200, type: 'text/html', body: '<title>Welcome</title>' });
  await press('Test');
  await seen('There is no such service at this address');
  Object.assign(answer, { type: 'application/json', body: '{"data":[]}' });
  await press('Test');
  await seen('Connection successful.');
  close();
  await press('Test');
  await seen('Nothing answers at this address');
});

test('Enter right after typing saves the whole key, and another reload keeps what is typed', async () => {
  await press('Search');
  await app.page.locator('aria/Brave Search API Key').click();
  // This draft stays in its field while another key is saved, and the reload that follows the save
  // must not wipe it.
  await app.page.keyboard.type('unsaved');
  await app.page.locator('aria/Exa AI API Key').click();
  await app.page.keyboard.type('exa-key-0123456789');
  // Enter follows the last letter without a pause. A save that lagged behind the typing would
  // store a shortened key.
  await app.page.keyboard.press('Enter');
  await seen('exa-...6789');
  const { providers } = await app.api('searchGetProviders');
  expect(providers.map(({ id, apiKey }) => [id, apiKey])).toContainEqual(['exa', 'exa-key-0123456789']);
  expect(providers.filter(({ enabled }) => enabled)).toHaveLength(1);
  const brave = 'document.querySelector("[aria-label=\'Brave Search API Key\']").value';
  expect(await app.page.evaluate(brave)).toBe('unsaved');
});
