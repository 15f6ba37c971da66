import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startApp } from './support/app';
import { startModelEndpoint } from './support/model-endpoint';

test('a new person gets from the first window to an answer in the chat', async () => {
  const model = await startModelEndpoint();
  const app = await startApp();
  const { page } = app;
  const { keyboard } = page;
  mkdirSync(join(app.home, 'Documents'));
  const press = (name: string) => page.locator(`aria/${name}[role="button"]`).click();
  const focused = () => page.evaluate(`document.activeElement.textContent`);

  await press('Select Vault Folder');
  await press('Documents');
  await page.locator('::-p-text(No folders in here)').wait();
  await press('New folder');
  await page.locator('aria/Name of the new folder').wait();
  await keyboard.sendCharacter('Notes');
  await press('Choose this folder'); // without "Create": the typed folder is meant, not its parent

  await expect.poll(focused).toMatch(/^English/);
  await keyboard.press('Tab');
  await keyboard.press('Enter');
  await expect.poll(focused).toMatch(/^自带密钥/);
  await keyboard.press('Enter');

  await press('自定义');
  for (const text of [model.url, model.apiKey, 'played-large']) {
    await keyboard.sendCharacter(text);
    await keyboard.press('Tab');
  }
  await press('测试连接');
  await page.locator('::-p-text(连接成功)').wait();
  await press('继续');
  await expect.poll(focused).toBe('开始使用');
  await keyboard.press('Enter');
  const answer = 'Good to have you here.';
  model.reply(answer, answer); // the title of the conversation may be asked for first
  await page.locator('[role=textbox]').click();
  await keyboard.sendCharacter('你好');
  await keyboard.press('Enter');
  // A locator sometimes holds on to the element of the streaming answer, which the finished one replaces.
  const shown = () => page.evaluate('document.body.innerText');
  await expect.poll(shown, { timeout: 30_000 }).toContain(answer);

  const [stored] = await app.api('getModels');
  expect(await app.api('getDefaultModelId')).toBe(stored?.id);
  expect(await app.api('getConfig', 'vaultPath')).toBe(join(app.home, 'Documents', 'Notes'));
  expect(await app.api('aiTestConnection', stored!)).toMatchObject({ success: true });

  await expect.poll(async () => (await app.api('getModels'))[0]?.supportsVision).toBe(true); // its endpoint tells it

  await app.restart();
  await app.page.locator('aria/对话[role="button"]').wait(); // the first-run steps are not shown again
  await model.close();
});
