/*
 * Works the chat screen through its page and checks which model a message reaches after the choice
 * was changed, reloaded, restarted or queued. One screen serves all tests and they build on one
 * another: the second reopens the conversation of the first, and each has to leave the screen
 * where Played Large is chosen. The name on the button is compared with the model id in the
 * request that arrived, so both ends of the path are covered.
 */
import { beforeAll, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';

let chat: Awaited<ReturnType<typeof openChatScreen>>;
beforeAll(async () => {
  chat = await openChatScreen();
});

/**
 * The button of the picker carries the name of the chosen model, so the first button whose text
 * starts with 'Played ' tells the choice.
 */
const selected = () =>
  chat.page.$$eval('button', (buttons) =>
    buttons.map((b) => b.innerText).find((t) => t.startsWith('Played ')),
  );
/**
 * The first argument has to be the name now shown, since the picker is found by it. The poll at
 * the end keeps the next step from overtaking the choice.
 */
async function choose(from: string, name: string): Promise<void> {
  await chat.page.locator(`button ::-p-text(${from})`).click();
  await chat.page.locator(`button[aria-pressed] ::-p-text(${name})`).click();
  await expect.poll(selected).toBe(name);
}
/** The model that was asked this question; only the agent has tools. */
const asked = (text: string) =>
  chat.model.requests.find(({ question, tools }) => question === text && tools.length > 0)?.body.model;

/**
 * Played to 'Second' below, so that 'Third' does not leave at once.
 */
const SLOW = { text: ['One ', 'moment'], delayMs: 1000 };

/**
 * The page is loaded before the composer is drawn, so keys pressed without this wait could get
 * lost.
 */
const reload = async () => {
  await chat.page.reload();
  await chat.page.waitForSelector('[role=textbox]');
};

test('the model that was chosen for a message is still there after another view, a reload and a restart', async () => {
  await chat.type('Read my diary');
  await choose('Played Large', 'Played Small');
  await chat.click('Notes');
  await chat.click('Chat');
  await expect.poll(selected).toBe('Played Small');
  await reload();
  await expect.poll(selected).toBe('Played Small');
  await chat.app.restart();
  await expect.poll(selected).toBe('Played Small');
  // Sends the text typed at the start, which has to outlive the other view, the reload and the
  // restart just as the model does.
  await chat.press('Enter');
  await chat.shows('Read my diary', /./);
  expect(asked('Read my diary')).toBe('played-small');

  await choose('Played Small', 'Played Large');
  await reload();
  await expect.poll(selected).toBe('Played Large');
  await chat.click('New conversation');
  await choose('Played Large', 'Played Small');
  await chat.click('New conversation'); // nothing was written for that choice
  await expect.poll(selected).toBe('Played Large');
});

test('a message that is sent right after a reload goes to its conversation and model', async () => {
  await chat.click('Read my diary');
  await choose('Played Large', 'Played Small');
  await chat.send('And the letters');
  await chat.shows(/diary/, /./, 'And the letters', /./);
  await chat.type('And the poems');
  // Runs in the new document from its beginning and tries again until the draft is back in the
  // editor, then presses Enter at once. A key sent from the test would come later and could miss
  // the moment in which conversation and model are not restored yet.
  const { identifier } = await chat.page.evaluateOnNewDocument(`(function pressEnter() {
    const editor = document.querySelector('[role=textbox]');
    if (!editor?.textContent) return setTimeout(pressEnter);
    editor.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  })()`);
  await reload();
  // Without this, each later reload would send whatever draft it finds.
  await chat.page.removeScriptToEvaluateOnNewDocument(identifier);
  await chat.shows(/diary/, /./, 'And the letters', /./, 'And the poems', /./);
  expect(asked('And the poems')).toBe('played-small');
  await chat.click('New conversation');
});

test('a queued message goes to the model that is chosen for its conversation when it leaves, as its record is then', async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  // The first answer is held, so the two messages behind it stay in the queue until answer() is
  // called.
  chat.model.reply(async () => {
    await answered;
    return 'Good.';
  }, SLOW);
  await chat.send('First');
  await chat.send('Second');
  await chat.send('Third');
  await chat.sees('2 queued');
  await choose('Played Large', 'Played Small');
  // From here on the screen shows another conversation with Played Large. The queued messages must
  // still follow the choice of their own.
  await chat.click('New conversation');
  await expect.poll(selected).toBe('Played Large');
  const models = await chat.app.api('getModels');
  // The record keeps its id 'small' and gets another modelId. Requests for 'played-tiny' prove
  // that the record is looked up when a message leaves, not when it is queued.
  await chat.app.api(
    'saveModels',
    models.map((model) => (model.id === 'small' ? { ...model, modelId: 'played-tiny' } : model)),
  );
  answer();
  await expect.poll(() => asked('Second')).toBe('played-tiny');
  // This one had left before the choice was changed.
  expect(asked('First')).toBe('played-large');
  await expect.poll(() => asked('Third')).toBe('played-tiny');
});

test('a choice that was taken back holds for a message that was queued with it, too', async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  chat.model.reply(async () => {
    await answered;
    return 'Good.';
  });
  await chat.send('Fourth');
  await choose('Played Large', 'Played Small');
  await chat.send('Fifth');
  await chat.sees('1 queued');
  // 'Fifth' was queued under Played Small but leaves under Played Large: the last choice before it
  // leaves counts.
  await choose('Played Small', 'Played Large');
  answer();
  await expect.poll(() => asked('Fifth')).toBe('played-large');
});
