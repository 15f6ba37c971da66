import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { makeVault } from './support/make-vault';

/** A view, the way to its form, the field, and whether what stands there belongs to the vault. */
const FORMS: [view: string, way: string[], field: string, isOfVault: boolean][] = [
  ['memory', ['Add Memory'], 'textarea', true],
  ['agent', [], 'main textarea', true],
  ['skills', ['New'], '::-p-aria([name="Prompt Template"][role="textbox"])', true],
  ['mcp', ['Add MCP Server'], '::-p-aria([name="Server name"][role="textbox"])', false],
  ['schedules', ['New Task'], '::-p-aria([name="Task Name"][role="textbox"])', false],
];

const KEY = '::-p-aria(Brave Search API Key)';

test('what is typed in a form outlives a killed program, and a key never reaches the disk', async () => {
  const chat = await openChatScreen();
  const { app, click } = chat;
  const open = async (view: string, way: string[]) => {
    await app.page.goto(`http://app.localhost/?view=${view}`);
    for (const name of way) await click(name);
  };
  const read = (field: string) =>
    app.page
      .locator(field)
      .map((input) => String('value' in input && input.value))
      .wait();
  const write = async (field: string, text: string) => {
    await app.page.locator(field).click();
    await app.page.keyboard.type(text);
  };
  for (const [view, way, field] of FORMS) {
    await open(view, way);
    await write(field, `typed-in-${view}`);
  }
  await open('settings', ['Search']);
  await write(KEY, 'a-key-that-nobody-saved');
  await sleep(500);
  await open('settings', ['Search']); // the page is loaded anew
  expect(await read(KEY)).toBe('a-key-that-nobody-saved');

  await sleep(2000);
  await app.kill();
  const files = readdirSync(app.dataFolder, { recursive: true, withFileTypes: true });
  for (const file of files.filter((entry) => entry.isFile())) {
    const path = join(file.parentPath, file.name);
    if (existsSync(path)) expect(readFileSync(path, 'latin1')).not.toContain('a-key-that-nobody-saved');
  }
  await app.restart();
  for (const [view, , field] of FORMS) {
    await open(view, []); // a form with unsaved text opens by itself
    expect(await read(field), view).toContain(`typed-in-${view}`);
  }
  await app.api('setConfig', 'vaultPath', makeVault());
  for (const [view, way, field, isOfVault] of FORMS) {
    await open(view, isOfVault ? way : []);
    expect((await read(field)).includes(`typed-in-${view}`), view).toBe(!isOfVault);
  }
}, 180_000);
