/*
 * Types a text into the composing field of five views and follows it through a reload, a change of
 * view, a kill and a restart, and at last a change of vault, where it must be gone. Two settings
 * fields join in on the way: a server name, and a key that may survive in the running page but not
 * in a file. The steps build on one another, since later checks look for the letters that earlier
 * ones added.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { makeVault } from './support/make-vault';

const PROMPT = '::-p-aria([name="Prompt Template"][role="textbox"])';

/** A view, the way to what one composes there, and the field. */
const TEXTS: [view: string, way: string[], field: string][] = [
  ['chat', [], '[role=textbox]'],
  ['memory', ['Add Memory'], 'textarea'],
  ['agent', [], 'main textarea'],
  ['skills', ['New'], PROMPT],
  ['schedules', ['New Task'], '::-p-aria([name="Task Name"][role="textbox"])'],
];

const SERVER = '::-p-aria([name="Server name"][role="textbox"])';
const KEY = '::-p-aria(Brave Search API Key)';

test('every letter outlives a reload, another view and a killed program, and a key never reaches the disk', async () => {
  const chat = await openChatScreen();
  const { app, click } = chat;
  const open = async (view: string, way: string[]) => {
    // A full page load, unlike the clicks on the navigation further down, which stay in the same
    // page.
    await app.page.goto(`http://app.localhost/?view=${view}`);
    for (const name of way) await click(name);
  };
  const read = (field: string) =>
    app.page
      .locator(field)
      .map((input) => ('value' in input ? String(input.value) : (input.textContent ?? '')))
      .wait();
  const write = async (field: string, text: string) => {
    await app.page.locator(field).click();
    await app.page.keyboard.type(text);
  };
  for (const [view, way, field] of TEXTS) {
    await open(view, way);
    await write(field, `typed-in-${view}`);
    await app.page.reload(); // right after the last letter
    expect(await read(field), view).toContain(`typed-in-${view}`); // a form with unsaved text opens by itself
    await app.page.locator(field).click();
    // The click may put the caret inside the text, so it moves to the end first.
    await app.page.keyboard.press('End');
    await app.page.keyboard.type('!');
  }
  await open('skills', []);
  await read(PROMPT); // the sheet covers the navigation now
  await click('Chat');
  await read('[role=textbox][aria-label=Message]');
  await click('Skills');
  expect(await read(PROMPT)).toBe('typed-in-skills!');

  await open('mcp', ['Add MCP Server']);
  await write(SERVER, 'half-a-server');
  await click('Settings');
  await click('Search');
  await write(KEY, 'a-key-that-nobody-saved');
  await click('MCP');
  expect(await read(SERVER)).toBe('half-a-server');
  await click('Settings');
  await click('Search');
  expect(await read(KEY)).toBe('a-key-that-nobody-saved');

  await open('chat', []);
  await write('[role=textbox]', '?');
  // No text typed before has a question mark, so finding one shows that the last letter has
  // reached the disk.
  await expect.poll(() => readFileSync(join(app.dataFolder, 'drafts.json'), 'utf8')).toContain('?');
  await app.kill();
  const files = readdirSync(app.dataFolder, { recursive: true, withFileTypes: true });
  for (const file of files.filter((entry) => entry.isFile())) {
    const path = join(file.parentPath, file.name);
    // A file may vanish after it was listed. Latin-1 reads binary files too and leaves the letters
    // of the key recognizable.
    if (existsSync(path)) expect(readFileSync(path, 'latin1')).not.toContain('a-key-that-nobody-saved');
  }
  await app.restart();
  for (const [view, , field] of TEXTS) {
    // No way is given, because a form with unsaved text opens by itself.
    await open(view, []);
    expect(await read(field), view).toMatch(/typed-in-\w+.*[!?]/s);
  }
  await app.api('setConfig', 'vaultPath', makeVault());
  for (const [view, way, field] of TEXTS) {
    // In the new vault there is nothing unsaved to open a form, so the way is clicked again.
    await open(view, way);
    expect(await read(field), view).not.toContain(`typed-in-${view}`);
  }
}, 180_000);
