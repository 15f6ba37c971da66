/*
 * Checks the figures, charts and filters of the dashboard against a small vault whose links and
 * folders are laid out for counting. The tests share one app, one page and one vault and build on
 * each other: added files and changed dates stay, and a filter stays set until it is reset or the
 * page is loaded anew. Creation dates are rewritten directly in the analytics database, after
 * which the page is loaded again. Charts are drawn on a canvas, so their content is read from the
 * text of the tooltip that a hover brings up.
 */
import { join } from 'node:path';

import Database from 'better-sqlite3';
import { beforeAll, expect, test } from 'vitest';

import { type App, startApp } from './support/app';
import { makeVault, putFiles } from './support/make-vault';
import { modelSettings } from './support/model-settings';

/** Linked as people do it: by bare name, in another case, by the end of a path, by the whole path. */
const NOTES = {
  'Hub.md':
    '[[GÄRTEN]] [[Tools/SPÄD]] [[MOC]] [[Deep/Seeds/List.md]]\n| [[b_c\\|alias]] |\n![[photo.png]] [[plan.canvas]]\n[[Nowhere]]',
  'Deep/Gärten.md': '[[Hub#Plants]]',
  'Deep/Tools/Späd.md': 'a spade',
  'Deep/MOC.md': 'no link opens it, because the other path is shorter',
  'A/MOC.md': 'the shorter one',
  'Deep/Seeds/List.md': 'seeds',
  'A/b_c.md': 'an underscore is no pattern',
  'A/Lonely.md': '---\ntags: ["<img src=x onerror=window.ran=1>"]\n---\nalone',
};

/** Nobody wrote it, so it counts nowhere. */
const MEMORY = { '🧠 Memory/Fact.md': 'Likes beans' };

let app: App;
const vault = makeVault({ ...NOTES, ...MEMORY });

beforeAll(async () => {
  const settings = modelSettings({ url: 'http://127.0.0.1:9', apiKey: '' });
  app = await startApp({ vault, settings });
  await app.page.goto('http://app.localhost/?view=dashboard');
});

/**
 * The figure stands in the element just before its label. $eval throws when the label is not on
 * the page, so the right tab has to be open.
 */
const figure = (label: string) =>
  app.page.$eval(`::-p-xpath(//div[.="${label}"])`, (element) => element.previousElementSibling?.textContent);
const openTab = (name: string) => app.page.locator(`aria/${name}[role="tab"]`).click();

test('the dashboard counts what a vault holds, and finds what needs care', async () => {
  const { page } = app;
  await openTab('Overview');
  // That makes eight; the note in the Memory folder is in the vault but not in the figure.
  expect(await figure('Notes')).toBe(String(Object.keys(NOTES).length));
  // Hub holds eight links and Gärten one. The image, the canvas file and Nowhere are counted too,
  // though of these Nowhere alone is broken.
  expect(await figure('Links')).toBe('9');

  await openTab('Vault Health');
  await page.locator('::-p-text(Orphan Notes \\(Top 20\\))').wait();
  const orphans = await page.$$eval('tbody tr td:first-child', (cells) =>
    cells.map((cell) => cell.textContent),
  );
  expect(new Set(orphans)).toEqual(new Set(['Lonely', 'MOC']));
  // Two notes are named MOC. The link leads to this one, so the orphan is Deep/MOC.md, and two
  // orphans among eight notes make 25%.
  expect(await app.api('resolveNotePath', 'MOC')).toBe('A/MOC.md');
  expect(await figure('Orphan Rate')).toBe('25%');
  expect(await figure('Broken Links')).toBe('1');
  await page.locator('::-p-text(No tag is on two of these notes.)').wait();

  await openTab('Writing');
  await expect.poll(() => page.$$('[role=img]:has(canvas)')).toHaveLength(4);
  expect(await figure('This Month')).toBe('8 notes');
});

test('a filter counts the notes of one folder on every tab', async () => {
  const { page } = app;
  await openTab('Writing');
  await page.select('label:first-of-type select', 'A');
  // Folder A holds MOC, b_c and Lonely.
  await expect.poll(() => figure('This Month')).toBe('3 notes');
  expect(await page.$$('.failure-box')).toHaveLength(0);
  await openTab('Vault Health');
  // The broken link stands in Hub, outside folder A.
  expect(await figure('Broken Links')).toBe('0');
  await openTab('Overview');
  expect(await figure('Notes')).toBe('3');
  await page.select('select:has([value="7d"])', '7d');
  // Three notes in a range of seven days, which is one week, make 3 per week.
  await expect.poll(() => figure('Notes/Week')).toBe('3');
  // The next test goes on in the same page, so the range is put back.
  await page.select('select:has([value="7d"])', 'all');
});

test('the tooltips of the charts show names from notes as text', async () => {
  const { page } = app;
  await openTab('Overview');
  await page.select('label:first-of-type select', '');
  await expect.poll(() => figure('Notes')).toBe('8');
  const chart = await page.waitForSelector('[aria-label="Pareto (Tags)"]:has(canvas)');
  await expect
    .poll(async () => {
      // Each try leaves the chart and enters it again, because a pointer at rest sends no move
      // events that could bring up the tooltip.
      await chart?.hover();
      await page.mouse.move(0, 0);
      await chart?.hover();
      return chart?.evaluate((element) => element.textContent);
    })
    .toContain('<img src=x');
  // The tag of Lonely has to appear as text, so the page may hold no image element made from it.
  expect(await page.$$('img[src=x]')).toHaveLength(0);
});

test('the heatmap shows this year to its end and the streak all its days, although a statement answers the first 200', async () => {
  const { page } = app;
  // The names 0 to 399 serve as numbers: the update below dates each note that many days before
  // the end of December, which gives 400 days in a row.
  const names = Array.from({ length: 400 }, (_, daysBack) => `Days/${daysBack}.md`);
  putFiles(vault, Object.fromEntries(names.map((name) => [name, ''])));
  // The notes need rows in the database before the update can change them.
  await app.api('dbFullSync');
  // The app uses the same database, so a lock is waited for up to five seconds instead of failing
  // at once.
  const db = new Database(join(vault, '.marigrove/analytics.db'), { timeout: 5000 });
  const lastDay = `${new Date().getFullYear()}-12-31`;
  db.prepare("UPDATE notes SET created_at = date(?, '-' || name || ' days') WHERE folder = 'Days'").run(
    lastDay,
  );
  db.close();

  await page.goto('http://app.localhost/?view=dashboard');
  const heatmap = await page.waitForSelector('[aria-label="Activity Heatmap"]:has(canvas)');
  const box = await heatmap?.boundingBox();
  const hoverEnd = async () => {
    const { x, y, width } = box ?? { x: 0, y: 0, width: 0 };
    // The pointer passes the middle before it goes to 60 pixels from the right edge, so the chart
    // sees movement on each try.
    await page.mouse.move(x + width / 2, y + 60);
    await page.mouse.move(x + width - 60, y + 60);
    return heatmap?.evaluate((element) => element.textContent);
  };
  // With the day cut off, the year and December remain, so it does not matter which of the last
  // cells is hit.
  await expect.poll(hoverEnd).toContain(lastDay.replace('31', ''));
  await openTab('Writing');
  // The other notes date from this year, which lies within the 400 days, so they do not lengthen
  // the streak.
  expect(await figure('Longest Streak')).toBe('400d');
});

test.each([0, 400])(
  'the trend shows weeks without notes, up to the newest note of %i days ago',
  async (rest) => {
    const { page } = app;
    const db = new Database(join(vault, '.marigrove/analytics.db'), { timeout: 5000 });
    // All notes get one date, and then Hub one that is 14 days earlier, so the trend spans three
    // weeks with an empty one in the middle. For 400 the two dates are 400 and 414 days ago.
    db.prepare("UPDATE notes SET created_at = date('now', 'localtime', ?)").run(`-${rest} days`);
    db.prepare("UPDATE notes SET created_at = date('now', 'localtime', ?) WHERE name = 'Hub'").run(
      `-${rest + 14} days`,
    );
    db.close();

    await page.goto('http://app.localhost/?view=dashboard');
    const chart = await page.waitForSelector('[aria-label="Trend"]:has(canvas)');
    const hoverMiddle = async () => {
      await page.mouse.move(0, 0);
      // The hover aims at the centre of the chart, where the empty week lies.
      await chart?.hover();
      return chart?.evaluate((element) => element.textContent);
    };
    await expect.poll(hoverMiddle).toMatch(/^\d{4}-W\d\dNotes0Words0$/);
  },
);

test('every tag can be chosen, also when there are hundreds', async () => {
  // These are tag1000 to tag1249. The last one is looked for below, since a list cut short would
  // lack it.
  const tags = Array.from({ length: 250 }, (_, number) => `tag${1000 + number}`);
  putFiles(vault, { 'A/Many.md': `---\ntags: [${tags.join(', ')}]\n---\n` });
  await app.page.locator('aria/Refresh data[role="button"]').click();
  await expect.poll(() => app.page.$('option[value=tag1249]')).not.toBeNull();
});

test('the card of a changed note makes room for the refresh button when the dashboard is opened', async () => {
  const { page } = app;
  await page.goto('http://app.localhost/?view=notes');
  await page.locator('aria/Dashboard[role="button"]').wait();
  // Written from outside while the notes are in view, so the card of the change is already there
  // when the dashboard opens.
  putFiles(vault, { 'A/New.md': '' });
  await page.waitForSelector('.activity-card');
  await page.locator('aria/Dashboard[role="button"]').click();
  await page.waitForSelector('aria/Refresh data[role="button"]');
  const isCovered = await page.evaluate(`(() => {
    const [cards, button] = ['.activity-cards', '[aria-label="Refresh data"]'].map((part) =>
      document.querySelector(part)?.getBoundingClientRect(),
    );
    return cards !== undefined && cards.bottom > button.top; // the cards may have left on a slow machine
  })()`);
  expect(isCovered).toBe(false);
});
