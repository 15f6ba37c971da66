/*
 * Tests the main window by keyboard, by mouse and at several sizes. All tests share one app, one
 * model endpoint and one copy of the sample vault, so the open view, theme, zoom and window size
 * carry over from one test to the next. Those that depend on a size or view therefore set it
 * themselves. Many effects come some time after the key or click, which is why the checks poll the
 * page rather than look once.
 */
import { execFile } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { type App, startApp } from './support/app';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { PROGRAM } from './support/open-app';
import { prepareHome } from './support/prepare-home';
import { copySampleVault } from './support/sample-vault';

const vault = copySampleVault();
let model: ModelEndpoint;
let app: App;

beforeAll(async () => {
  model = await startModelEndpoint();
  app = await startApp({ vault, settings: modelSettings(model) });
});
afterAll(() => model.close());

const header = () => app.page.$eval('header h1', (title) => title.textContent);
/**
 * Looks just once and does not wait, so a caller who expects the text to appear later has to poll.
 */
const isShown = async (text: string) => (await app.page.$(`::-p-text(${text})`)) !== null;

test('the keyboard reaches every view, and the conversations from anywhere', async () => {
  const { keyboard } = app.page;
  await app.page.locator('aria/Chat[role="button"]').wait();
  // Starts at the first button of the rail; one step down and Enter must then open Schedules.
  await app.page.focus('nav button');
  await keyboard.press('ArrowDown');
  await keyboard.press('Enter');
  await expect.poll(header).toBe('Schedules');
  await keyboard.press('Tab'); // leaves the rail, however many tabs follow
  expect(await app.page.evaluate(`document.activeElement.closest('nav') === null`)).toBe(true);

  await keyboard.down('Control');
  await keyboard.press('k');
  await keyboard.up('Control');
  await app.page.locator('[role=combobox]').wait();
  // The same search through the API tells which title the first row should show, so the test need
  // not know the sample conversations.
  const [conversation] = await app.api('conversationSearchFull', 'tomato', 20);
  await keyboard.sendCharacter('tomato');
  await app.page.locator('[role=option]').wait();
  expect(await app.page.$eval('[role=option]', (row) => row.textContent)).toContain(conversation?.title);
  await keyboard.press('Enter');
  await expect.poll(() => app.page.$('[role=combobox]')).toBeNull();
  // The search was opened from Schedules, so choosing a result must also have switched the view.
  expect(await app.page.$eval('nav [aria-current]', (tab) => tab.ariaLabel)).toBe('Chat');
});

test('a second start with a wish for a quick note opens the dialog, and the note lands in the inbox', async () => {
  const notes = () => readdirSync(join(vault, 'Inbox'));
  const before = notes();
  // Starts the program a second time with the same home folder, so that it meets the one already
  // running. The promise rejects on a failing exit code, so the second start has to end by itself
  // and without an error.
  const wish = () =>
    promisify(execFile)(process.execPath, [PROGRAM, '--quick-capture'], {
      env: prepareHome({ home: app.home }).env,
    });
  await wish();
  await app.page.locator('textarea').fill('Water');
  await app.page.keyboard.press('Escape');
  // The dialog must be gone before the second wish, or the wait below could find the old text
  // field.
  await expect.poll(() => app.page.$('[role=dialog]')).toBeNull();
  await wish(); // what was typed is there again, and one writes on
  await app.page.locator('textarea').wait();
  // Goes in wherever the caret is: "Water the basil" comes out only if the draft was kept and the
  // caret stands at its end.
  await app.page.keyboard.type(' the basil');
  await app.page.keyboard.down('Control');
  await app.page.keyboard.press('Enter');
  await app.page.keyboard.up('Control');
  await expect.poll(() => isShown('Note saved to Inbox')).toBe(true);
  // Compares with the names from before, as the sample vault may have notes in its inbox; an empty
  // `more` shows that the note was saved no more than once.
  const [added, ...more] = notes().filter((name) => !before.includes(name));
  expect(more).toEqual([]);
  expect(readFileSync(join(vault, 'Inbox', added!), 'utf8')).toBe('Water the basil');
});

test('a click right after a change of theme reaches its button', async () => {
  await app.page.evaluate("api.setTheme('dark')");
  await app.page.waitForSelector(':root.dark');
  const tab = await (await app.page.$('nav [aria-label=Notes]'))?.boundingBox();
  // Clicks at bare coordinates, because a locator would first wait until the button is ready and
  // so hide a click that gets lost. The 5 pixels lead from the corner into the button.
  await app.page.mouse.click(tab!.x + 5, tab!.y + 5);
  await expect.poll(header).toBe('Notes');
});

test('in a narrow window a note takes the place of the lists, until one goes back to them', async () => {
  const { page } = app;
  await page.setViewport({ width: 560, height: 900 });
  await page.goto('http://app.localhost/?view=notes');
  // A list that has given up its place is still in the document, with a width of 0.
  const widthOf = (panel: string) => page.$eval(panel, (one) => one.clientWidth);
  await page.locator('[role=option]').click();
  await expect.poll(() => widthOf('#notes-list')).toBe(0);
  expect(await widthOf('#notes-preview')).toBeGreaterThan(480);
  const note = () => page.$eval('#notes-preview h2', (title) => title.textContent);
  // Kept for the comparison below: after going back, one press of the arrow key has to open a
  // different note.
  const first = await note();
  await page.locator('aria/Back to the list').click();
  await expect.poll(() => widthOf('#notes-list')).toBeGreaterThan(200);
  await page.keyboard.press('ArrowDown'); // the list goes on where one has left it
  await expect.poll(() => widthOf('#notes-list')).toBe(0);
  expect(await note()).not.toBe(first);
  await page.keyboard.press('Enter'); // on "Back to the list"
  await expect.poll(() => widthOf('#notes-list')).toBeGreaterThan(200);
});

test('in a narrow window a task takes the place of the list', async () => {
  const { page } = app;
  // 86,400,000 ms are 24 × 60 × 60 × 1000, one day.
  const schedule = { kind: 'every', everyMs: 86_400_000 } as const;
  await app.api('scheduleCreate', { name: 'Weekly review', prompt: 'Sum up my notes', schedule });
  await page.setViewport({ width: 560, height: 900 });
  await page.goto('http://app.localhost/?view=schedules');
  await page.locator('.schedules li button').click();
  await page.locator('::-p-text(Sum up my notes)').wait();
  expect(await page.$eval('.schedules aside', (list) => list.clientWidth)).toBe(0);
  await page.locator('aria/Back to the list').click();
  // Going back must return the focus to the row of the task, so that the keyboard goes on from
  // there.
  expect(await page.$eval(':focus', (button) => button.textContent)).toMatch(/^Weekly review/);
});

test('in a magnified window the buttons of a tall dialog stay in reach', async () => {
  const { page } = app;
  // At a zoom of 1.5, a height of 700 pixels leaves room for only about 467 pixels of layout,
  // which makes the dialog tall for its window.
  await page.setViewport({ width: 1366, height: 700 });
  await page.waitForSelector('[data-sonner-toast]', { hidden: true }); // it would lie over the button
  await page.keyboard.down('Control');
  // "0" first sets the zoom back to 1, whatever earlier tests left; five steps of 0.1 then give
  // 1.5.
  for (const key of ['0', '=', '=', '=', '=', '='] as const) await page.keyboard.press(key);
  await page.keyboard.up('Control');
  await expect.poll(() => page.evaluate('document.documentElement.currentCSSZoom')).toBe(1.5);

  // Each click opens the place where the next button is found, so the order matters.
  for (const name of ['Settings', 'Models', 'Edit'])
    await page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
  await page.locator('[role=dialog] input').fill('Renamed');
  await page.locator('[role=dialog] ::-p-text(Save)').click();
  const names = async () => (await app.api('getModels')).map(({ name }) => name);
  // Asks the main process rather than the page: the new name gets there only if the click on Save
  // reached its button.
  await expect.poll(names).toContain('Renamed');
});
