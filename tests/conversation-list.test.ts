/*
 * Drives the conversation list in a real browser page and checks its order, folders, focus, scroll
 * position and titles. Each test opens its own chat screen and brings its own conversations.
 * Actions go through mouse and keys or through the app's API, and results are read back as row
 * labels, page titles or stored records. The page often reacts later than an action returns, so
 * many checks are polled, and the plain ones follow a wait that has settled the list.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { modelSettings } from './support/model-settings';
import { writeConversations } from './support/sample-conversations';

type Chat = Awaited<ReturnType<typeof openChatScreen>>;

/** Opens the chat with stored conversations, given from the newest to the oldest. */
async function openWith(conversations: { title: string; meta?: object }[]) {
  const chat = await openChatScreen();
  // Half an hour between neighbours fixes the order: entry 0 is the newest, and the last of 1000
  // is 999 / 2 = 499.5 hours old, just under 21 days.
  writeConversations(
    chat.vault,
    // Within a month, or they would be archived.
    conversations.map((talk, index) => ({ hoursAgo: index / 2, question: 'Tell me more', ...talk })),
  );
  // The conversations are written behind the running page, so it is loaded again, and the first
  // title shows that the list has arrived. An empty array would fail on the next line, as it has
  // no first title.
  await chat.page.reload();
  await chat.sees(conversations[0]!.title);
  return chat;
}

const find = async ({ page }: Chat, name: string) => (await page.waitForSelector(`::-p-aria(${name})`))!;

/** Drags a row to another one, and drops it once the list has reacted. */
async function drag(chat: Chat, name: string, target: string): Promise<void> {
  const { mouse } = chat.page;
  await chat.page.locator(`::-p-aria(${name})`).hover(); // waits until the row no longer moves
  const to = await (await find(chat, target)).clickablePoint();
  await mouse.down();
  // Eight steps give the page a run of move events instead of one jump. The class awaited next
  // shows that the list took them for a drag; a release before that could end as a plain click.
  await mouse.move(to.x, to.y, { steps: 8 });
  await chat.page.waitForSelector('.list-dragged');
  await mouse.up();
  await chat.page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 50))); // a drop mutes all clicks for so long
}

/** The labels of the rows from top to bottom. */
const read = ({ page }: Chat) =>
  page.$$eval('[data-row] > button', (rows) => rows.map((row) => row.ariaLabel ?? ''));

test('conversations are put into folders and in order, with the mouse and with the keys', async () => {
  const pinned = { pinned: true };
  const chat = await openWith([
    { title: 'Tea', meta: pinned },
    { title: 'Bees', meta: pinned },
    { title: 'Clouds', meta: pinned },
    { title: 'Trains' },
  ]);
  await chat.click('New Folder');
  await chat.page.keyboard.type('Travel');
  await chat.press('Enter');
  await chat.sees('Travel');
  await drag(chat, 'Trains', 'Travel');
  await expect
    .poll(
      async () => (await chat.app.api('conversationList')).find(({ title }) => title === 'Trains')?.folderId,
    )
    .toBe((await chat.app.api('folderList'))[0]?.id);

  await drag(chat, 'Clouds', 'Tea');
  // Trains is absent because its folder is closed.
  await expect.poll(() => read(chat)).toEqual(['Clouds', 'Tea', 'Bees', 'Travel', 'New Folder']);
  await (await find(chat, 'Clouds')).focus();
  // Each press moves Clouds one place, from index 0 past Tea and Bees to index 2, the end of the
  // pinned rows.
  await chat.press('Alt+ArrowDown', 'Alt+ArrowDown');
  await expect.poll(() => read(chat)).toEqual(['Tea', 'Bees', 'Clouds', 'Travel', 'New Folder']);

  // Focus has stayed on Clouds through its moves: down to Travel, right to open the folder, down
  // to Trains, Enter to open the conversation.
  await chat.press('ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter');
  await chat.shows('Tell me more', /./);
  expect(await chat.page.$eval('[aria-current=true]', (row) => row.ariaLabel)).toBe('Trains');
});

test('a folder that was deleted by mistake comes back to its place, with its conversations', async () => {
  const chat = await openWith([{ title: 'Trains' }, { title: 'Tea' }]);
  const { app, page } = chat;
  const { id } = await app.api('folderCreate', 'Travel');
  await app.api('folderCreate', 'Work');
  // Trains is entry 0 of openWith and so the newest, which puts it first here.
  const [trains] = await app.api('conversationList');
  await app.api('conversationMoveToFolder', trains!.id, id);
  await page.reload();
  // Trains lies in the closed folder Travel, so it gets a visible row only when that folder is
  // deleted below.
  const order = ['Travel', 'Work', 'New Folder', 'Tea'];
  await expect.poll(() => read(chat)).toEqual(order);

  await page.locator('::-p-aria(Travel)').hover();
  await chat.click('Delete');
  await chat.sees('Folder deleted');
  await expect.poll(() => read(chat)).toEqual(['Work', 'New Folder', 'Trains', 'Tea']);
  await chat.click('Undo');
  await expect.poll(() => read(chat)).toEqual(order);
  // The second load shows that the undo reached the storage and not just the page.
  await page.reload();
  await expect.poll(() => read(chat)).toEqual(order);
});

test('a deleted conversation leaves no title in the history of the browser', async () => {
  const chat = await openWith([{ title: 'Divorce' }]);
  await chat.click('Divorce');
  // The title has to reach the browser first, or its absence from the history would prove nothing.
  await expect.poll(() => chat.page.title()).toMatch(/^Divorce/);
  const [divorce] = await chat.app.api('conversationList');
  await chat.app.api('conversationDelete', divorce!.id);
  await chat.app.restart();
  // The history is a binary database. Read as latin1, each byte becomes one character, so ASCII
  // text can be searched for without decoding errors.
  const history = readFileSync(join(chat.app.dataFolder, 'profile/Default/History'), 'latin1');
  expect(history.includes('Divorce')).toBe(false);
});

test('the scroll position among a thousand conversations stays while others come and go', async () => {
  const titles = Array.from({ length: 1000 }, (_, number) => `Talk ${number}`);
  const chat = await openWith(titles.map((title) => ({ title })));
  await chat.page.$eval('.list-scroller', (list) => list.scrollTo(0, 14_976)); // a row begins there
  const placeOf = async (name: string) => (await (await find(chat, name)).boundingBox())?.y;
  const place = await placeOf('Talk 470');
  // Fewer than 60 of the 1000 rows exist in the page at a time, so a row far from the view cannot
  // be found by its name.
  expect((await read(chat)).length).toBeLessThan(60);
  await chat.choose('Talk 480', 'Pin');
  // Pinning lifts Talk 480 from below Talk 470 to the top, which adds a row above the view. The
  // offset has to change for Talk 470 to keep its place, and waiting for that change keeps the
  // comparison from running too early.
  await expect.poll(() => chat.page.$eval('.list-scroller', (list) => list.scrollTop)).not.toBe(14_976);
  expect(await placeOf('Talk 470')).toBe(place);

  chat.model.reply('Gladly.');
  await chat.send('Something new');
  await chat.shows('Something new', 'Gladly');
  expect(await placeOf('Talk 470')).toBe(place);

  await chat.click('Talk 470');
  await chat.shows('Tell me more', /./);
  await chat.send('And now?'); // moves it to the top
  await expect.poll(() => chat.page.$eval('.list-scroller', (list) => list.scrollTop)).toBeLessThan(200);
  expect((await read(chat)).slice(0, 3)).toEqual(['Talk 480', 'New Folder', 'Talk 470']);

  await chat.press('Control+Shift+S');
  await chat.page.keyboard.type('talk 99');
  // The search ignores case and finds Talk 99 and Talk 990 to Talk 999, eleven conversations,
  // listed after the New Folder row.
  await expect.poll(() => read(chat)).toEqual(['New Folder', 'Talk 99', ...titles.slice(990)]);
  await chat.press('ArrowDown', 'ArrowDown', 'Enter');
  await expect.poll(() => chat.page.title()).toMatch(/^Talk 990/);
});

test('focus and scroll position in the list are kept when a conversation is renamed, deleted or chosen with the keys', async () => {
  const titles = Array.from({ length: 60 }, (_, number) => `Talk ${number}`);
  const chat = await openWith(titles.map((title) => ({ title })));
  const hasFocus = (name: string) =>
    expect.poll(() => chat.page.evaluate('document.activeElement.ariaLabel')).toBe(name);
  await chat.page.$eval('.list-scroller', (list) => list.scrollTo(0, 1000));
  await (await find(chat, 'Talk 40')).focus();

  // Two tabs lead from the row to its rename control, and three, as used below, to the delete
  // control. Another control between them would break these counts.
  await chat.press('Tab', 'Tab', 'Enter');
  await chat.page.keyboard.type('Renamed');
  await chat.press('Enter');
  await hasFocus('Renamed');

  await (await find(chat, 'Talk 39')).focus();
  await chat.press('Tab', 'Tab', 'Tab', 'Enter');
  await chat.page.locator('[role=alertdialog] ::-p-aria(Delete)').click();
  await hasFocus('Renamed'); // the next row

  const place = () => chat.page.$eval('::-p-aria(Talk 42)', (row) => row.getBoundingClientRect().top);
  const before = await place();
  // With Shift held, the click selects the row instead of opening it. The key is released again so
  // that it does not alter the click on Cancel.
  await chat.page.keyboard.down('Shift');
  await chat.click('Talk 42');
  await chat.page.keyboard.up('Shift');
  await chat.sees('1 selected');
  expect(await place()).toBe(before);
  await chat.click('Cancel');
  await expect.poll(place).toBe(before);
});

test('the agent names the conversations of a person who has no second model', async () => {
  const chat = await openChatScreen({ models: modelSettings({ url: '', apiKey: '' }).models.slice(0, 1) });
  const title = 'Tax return of 2026';
  // The first request has no tool results and still carries the title New Conversation, so it is
  // answered with a call of set_session_title. The next one brings the result of that call and
  // gets the plain text, which ends the turn.
  chat.model.replyTo(/^Hello/, ({ messages, toolResults }) =>
    toolResults.length === 0 && messages.at(-1)?.text.includes('Conversation title: New Conversation\n')
      ? { toolCalls: [{ name: 'set_session_title', args: { title, reason: 'The topic' } }] }
      : 'Gladly.',
  );
  await chat.send('Hello, can you please help me with my tax return?');
  await chat.sees('Gladly.');
  await expect.poll(() => read(chat)).toContain(title);
  await chat.page.reload();
  await chat.sees(title);
});
