/*
 * Runs the companion beside the chat window and checks that it reports an answer, follows language
 * and theme, and can be hidden. The answer is held until the chat view has been left, so the
 * report cannot come from that view. The steps share one app and depend on their order.
 */
import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';

test('the companion wakes in a window of its own, and tells of an answer that ends behind another view', async () => {
  const chat = await openChatScreen();
  const { app, model, page } = chat;
  await app.api('petSetConfig', { enabled: true });
  const browser = page.browser();
  // The second window belongs to the same browser and is recognised by the parameter in its
  // address.
  const target = await browser.waitForTarget((open) => open.url().includes('windowType=pet'));
  const pet = (await target.page())!;
  await pet.locator('::-p-aria(Bramble creature desktop pet)').wait();
  expect(await pet.evaluate('[api.isPetWindow, innerWidth]')).toEqual([true, 180]);

  let finish = () => {};
  const isFinished = new Promise<void>((resolve) => (finish = resolve));
  model.reply(async () => {
    await isFinished;
    return 'Tomatoes and basil.';
  });
  await chat.send('What grows on a balcony?');
  // The work has to be visible before the view changes, otherwise the question might not be under
  // way yet.
  await pet.locator('::-p-text(Bramble is on it)').wait();
  await chat.click('Tools');
  await chat.sees('Built-in Tools'); // the chat view has gone and cannot report the answer
  finish();
  await pet.locator('::-p-text(Tomatoes and basil.)').wait();
  await pet.locator('::-p-text(Bramble whispers)').wait();
  // Language and theme are changed while the window is open and must reach it without a reload.
  await app.api('setConfig', 'language', 'zh');
  await pet.locator('::-p-text(阿棘悄悄说)').wait();

  await app.api('setTheme', 'dark');
  await pet.waitForFunction('document.documentElement.classList.contains("dark")');
  await pet.evaluate('document.querySelector("[title=隐藏伴侣精灵]").click()').catch(() => {}); // the page closes
  // Only the chat window is left, and hiding has switched the companion off in the settings as
  // well.
  await expect.poll(async () => (await browser.pages()).length).toBe(1);
  expect(await app.api('petGetConfig')).toMatchObject({ enabled: false });
});
