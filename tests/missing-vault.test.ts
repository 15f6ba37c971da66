/*
 * Renames the vault folder while the app is in use and checks that its absence is reported as
 * such, never shown as an empty vault. The first test goes through a running app, a restart
 * without the folder and the choice of the folder at its new place. The second moves the folder
 * away in the middle of an answer.
 */
import { existsSync, renameSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';

test('a missing vault folder is reported, never created again, and complete once it is chosen again', async () => {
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
  // The text is visible before the turn is over; renaming the folder earlier would disturb the
  // saving of this conversation.
  await app.page.waitForSelector('[role=log]:not([aria-busy=true])');

  renameSync(vault, elsewhere);
  await send('Still there?');
  await sees(`${vault} cannot be found`);

  // Starting without the folder is a case of its own, apart from losing it while the app runs.
  await app.restart();
  await sees('Your vault could not be opened');
  await send('Anybody?');
  await sees('This could not be saved');
  // What could not be saved stays in the editor, so the person need not type it again.
  await expect.poll(() => app.page.$eval('[role=textbox]', (editor) => editor.textContent)).toBe('Anybody?');
  await expect(app.api('writeFile', 'new.md', 'New')).rejects.toThrow('cannot be found');
  await expect(app.api('sessionLoad', 'any')).rejects.toThrow('cannot be found'); // and not deleted
  // Comes after a sent message, a write and a load, each of which might have created the folder
  // again.
  expect(existsSync(vault)).toBe(false);

  for (const view of ['inbox', 'notes', 'dashboard', 'memory']) {
    await app.page.goto(`http://app.localhost/?view=${view}`);
    const failed = view === 'dashboard' ? `${vault} cannot be found` : 'This could not be loaded';
    await app.page.locator(`main ::-p-text(${failed})`).wait(); // and not that there is nothing
  }
  await app.page.goto('http://app.localhost/?view=chat');
  await sees('Your vault could not be opened');

  // Another place and another name, so the path in the settings no longer fits and the person has
  // to choose.
  renameSync(elsewhere, join(app.home, 'Found again'));
  const press = (name: string) => app.page.locator(`aria/${name}[role="button"]`).click();
  await app.page.locator('::-p-text(Your vault could not be opened)').hover(); // spreads the stack of toasts
  await press('Choose folder');
  await press('Cancel');
  await press('Choose folder'); // the way out stays
  await press('Found again');
  await press('Choose this folder');
  await sees('Good morning!'); // the last conversation
  await expect.poll(() => app.page.$eval('[role=textbox]', (editor) => editor.textContent)).toBe('Anybody?');
  // The index has to have read the vault before the state below is checked.
  await expect.poll(async () => (await app.api('dbGetStatus')).lastFullSync).toBeTruthy();
  expect(await app.api('conversationList')).toHaveLength(1);
  expect((await app.api('dbGetStatus')).initError).toBeNull();
});

test('an answer that ended while the vault was away is kept, though the program is closed right after that', async () => {
  const { app, vault, model } = await startChatting();
  const talk = await startConversation(app);
  model.reply({ text: ['Once upon ', 'a time.'], delayMs: 300 });
  const asked = talk.say('Tell me a story.');
  // With one of the two pieces there, the second arrives 300 ms later, when the folder is gone.
  await expect.poll(async () => (await app.events('onAIStreamChunk')).length).toBe(1);
  renameSync(vault, `${vault}-away`);
  expect(await asked).toMatchObject({ raw: `The vault folder cannot be found: ${vault}` });
  // The folder is back only just before the restart, so the answer must not depend on a later
  // attempt to save it.
  renameSync(`${vault}-away`, vault);
  await app.restart();
  expect(await talk.read()).toEqual(['user: Tell me a story.', 'assistant: Once upon a time.']);
});
