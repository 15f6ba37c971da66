import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { expect } from 'vitest';

import type { AppSettings } from '../../src/shared/types/settings';
import { startChatting } from './conversation';
import { pressKeys } from './press-keys';

/**
 * Drives the chat as a person does: with the mouse, the keyboard and the text on the screen.
 *
 *   const chat = await openChatScreen();
 *   await chat.send('Hello');
 *   await chat.shows('Hello', 'Good morning!'); // all messages, once the agent has answered
 *   await chat.click('Pin'); // any element with this accessible name
 */
export async function openChatScreen(settings: Partial<AppSettings> = {}) {
  const { vault, model, app } = await startChatting({ language: 'en', ...settings });
  const named = (name: string) => app.page.locator(`::-p-aria(${name})`);

  const press = (...keys: string[]) => pressKeys(app.page, keys);
  const type = async (text: string) => {
    await app.page.waitForSelector('[role=textbox]');
    await app.page.focus('[role=textbox]');
    await app.page.keyboard.type(text);
  };
  /** The visible text of each message, without collapsed parts. */
  const read = (): Promise<string[]> =>
    app.page.$$eval('[data-message-id]', (messages) =>
      messages.map((message) => message.innerText.replace(/\s+/g, ' ').trim()),
    );
  return {
    app,
    model,
    vault,
    get page() {
      return app.page;
    },
    press,
    type,
    read,
    async send(text: string) {
      await type(text);
      await press('Enter');
    },
    /** The text in the composer. */
    draft: () => app.page.$eval('[role=textbox]', (editor) => editor.textContent),
    click: (name: string) => named(name).click(),
    /** Waits until this text is visible anywhere in the window. */
    sees: (text: string) => app.page.locator(`::-p-text(${text})`).wait(),
    async shows(...messages: (string | RegExp)[]) {
      await expect.poll(read).toEqual(messages.map((text) => expect.stringMatching(text)));
      await app.page.waitForSelector('[role=log]:not([aria-busy=true])');
    },
    /** Opens the menu of a conversation in the list and chooses from it. */
    async choose(title: string, ...items: string[]) {
      await named(title).click({ button: 'right' });
      for (const item of items) await named(item).click();
    },
    writeNote(path: string, text: string) {
      mkdirSync(dirname(join(vault, path)), { recursive: true });
      writeFileSync(join(vault, path), text);
    },
  };
}
