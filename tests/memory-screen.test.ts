/*
 * Switches the memory on in the settings and then takes one memory through its life on the screen.
 * Both tests share one app and one vault, and the second needs the memory that the first has
 * enabled. Each change is checked in several places: on the page, in the notes of the memory
 * folder, and through what the app lists or recalls.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { listNotes } from '../src/platform/files';
import { type App, startApp } from './support/app';
import { makeVault } from './support/make-vault';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';

const vault = makeVault({ 'Home.md': '' });
const folder = join(vault, '🧠 Memory');

let model: ModelEndpoint;
let app: App;
beforeAll(async () => {
  model = await startModelEndpoint();
  app = await startApp({ vault, settings: { ...modelSettings(model), language: 'en' } });
});
afterAll(() => model.close());

const open = (view: string) => app.page.goto(`http://app.localhost/?view=${view}`);
const press = (name: string) => app.page.locator(`aria/${name}[role="button"]`).click();
/**
 * Waits for the text and fails if it does not come, whereas isShown looks once and suits the check
 * that something is absent.
 */
const seen = (text: string) => app.page.locator(`main ::-p-text(${text})`).wait();
const isShown = async (text: string) => (await app.page.$(`main ::-p-text(${text})`)) !== null;
const write = async (field: string, text: string) => {
  // Three clicks select the line that is there, so the new text replaces it instead of being
  // added.
  await app.page.locator(`aria/${field}[role="textbox"]`).click({ count: 3 });
  await app.page.keyboard.sendCharacter(text);
};
/**
 * Reads the files themselves, not what the app says of them.
 */
const notesWith = (text: string) =>
  listNotes(folder).filter((path) => readFileSync(join(folder, path), 'utf8').includes(text));
const recall = async (query: string) => (await app.api('memoryRecall', query)).map(({ content }) => content);

test('the settings switch the memory on and test its model', async () => {
  await open('settings');
  await app.page.locator('main ::-p-text(Memory)').click();
  await app.page.locator('aria/Enable Vector Memory[role="switch"]').click();
  await app.page.select('main select', 'embedding');
  await press('Test Connection');
  // The parentheses are escaped because the selector would otherwise take them for its own.
  await seen('✓ Connected \\(256 dims\\)');
  expect(await app.api('memoryGetConfig')).toMatchObject({ enabled: true, embeddingModelId: 'embedding' });
});

test('a memory is added, corrected on the screen and in its note, and deleted for good', async () => {
  await open('memory');
  await press('Add Memory');
  await write('Enter a memory (1-3 sentences)...', 'Lives in Berlin near the river');
  await press('Save');
  await seen('Lives in Berlin');
  // The row can be on the screen before its vector can be searched, hence the poll.
  await expect.poll(() => recall('Lives in Berlin near the river')).toHaveLength(1);
  // Without a notification, which would cover the form for the next memory.
  await expect
    .poll(() => app.events('onVaultFileEvent'))
    .toContainEqual(
      expect.objectContaining({ path: expect.stringContaining('Lives-in-Berlin'), isSilent: true }),
    );

  await press('Edit');
  // Button and field share this name; only the role tells them apart.
  await write('Edit', 'Lives in Munich near the river');
  await press('Save');
  await seen('Lives in Munich');
  await expect.poll(() => notesWith('Munich')).toHaveLength(1);
  await expect.poll(() => notesWith('Berlin')).toEqual([]); // goes once the new note is on the disk

  const note = join(folder, notesWith('Munich')[0]!);
  // Changes the text behind the app's back. The list must then hold exactly one memory, changed
  // and not doubled.
  writeFileSync(note, readFileSync(note, 'utf8').replace('Munich near', 'Hamburg near'));
  const stored = async () => (await app.api('memoryList')).map(({ content }) => content);
  await expect.poll(stored).toEqual(['Lives in Hamburg near the river']);
  await app.page.evaluate('window.dispatchEvent(new Event("focus"))'); // the person comes back from the editor
  await seen('Lives in Hamburg');

  await press('Disable');
  // The button turns round once the memory is off, so the recall below cannot run too early.
  await app.page.locator('aria/Enable[role="button"]').wait();
  expect(await recall('Lives in Hamburg near the river')).toEqual([]);
  await press('Delete');
  await seen('No memories yet');
  await app.restart();
  await open('memory');
  await seen('No memories yet');
  // Looks only once, which is enough because the line before has waited for the loaded, empty
  // list.
  expect(await isShown('Hamburg')).toBe(false);
  // These words stand in the Berlin, Munich and Hamburg wordings alike, so a leftover of each
  // would be found.
  expect(notesWith('near the river')).toEqual([]);
});
