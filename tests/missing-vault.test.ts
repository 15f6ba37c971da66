import { existsSync, renameSync } from 'node:fs';

import { expect, test } from 'vitest';

import { startChatting } from './support/conversation';

test('a missing vault folder is reported, never created again, and complete once it is back', async () => {
  const { app, vault, model } = await startChatting({ language: 'en' });
  const elsewhere = `${vault}-elsewhere`;
  const sees = (text: string) => app.page.locator(`::-p-text(${text})`).wait();
  const send = async (text: string) => {
    await app.page.locator('[role=textbox]').click();
    await app.page.keyboard.type(text);
    await app.page.keyboard.press('Enter');
  };
  model.reply('Good morning!');
  await send('Hello');
  await sees('Good morning!');
  await app.page.waitForSelector('[role=log]:not([aria-busy=true])');

  renameSync(vault, elsewhere);
  await send('Still there?');
  await sees(`The folder cannot be found: ${vault}`);

  await app.restart();
  await sees('Your vault could not be opened');
  await send('Anybody?');
  await sees('This could not be saved');
  await expect.poll(() => app.page.$eval('[role=textbox]', (editor) => editor.textContent)).toBe('Anybody?');
  await expect(app.api('writeFile', 'new.md', 'New')).rejects.toThrow('cannot be found');
  expect(existsSync(vault)).toBe(false);

  renameSync(elsewhere, vault);
  await app.api('setConfig', 'vaultPath', vault); // the person chooses the folder again
  await expect.poll(async () => (await app.api('dbGetStatus')).lastFullSync).toBeTruthy();
  await app.restart();
  await sees('Hello');
  expect(await app.api('conversationList')).toHaveLength(1);
  expect((await app.api('dbGetStatus')).initError).toBeNull();
});
