import { beforeAll, expect, test } from 'vitest';

import { type App, startApp } from './support/app';
import { makeVault } from './support/make-vault';
import { modelSettings } from './support/model-settings';

/** Linked as people do it: by bare name, in another case, by the end of a path, by the whole path. */
const NOTES = {
  'Hub.md':
    '[[garden]] [[Tools/Spade]] [[MOC]] [[Deep/Seeds/List.md]] [[b_c|alias]]\n![[photo.png]]\n[[Nowhere]]',
  'Deep/Garden.md': '[[Hub#Plants]]',
  'Deep/Tools/Spade.md': 'a spade',
  'Deep/MOC.md': 'no link opens it, because the other path is shorter',
  'A/MOC.md': 'the shorter one',
  'Deep/Seeds/List.md': 'seeds',
  'A/b_c.md': 'an underscore is no pattern',
  'A/Lonely.md': '---\ntags: ["<img src=x onerror=window.ran=1>"]\n---\nalone',
};

let app: App;

beforeAll(async () => {
  const settings = modelSettings({ url: 'http://127.0.0.1:9', apiKey: '' });
  app = await startApp({ vault: makeVault(NOTES), settings });
  await app.page.goto('http://app.localhost/?view=dashboard');
});

const figure = (label: string) =>
  app.page.$eval(`::-p-xpath(//div[.="${label}"])`, (element) => element.previousElementSibling?.textContent);
const openTab = (name: string) => app.page.locator(`aria/${name}[role="tab"]`).click();

test('the dashboard counts what a vault holds, and finds what needs care', async () => {
  const { page } = app;
  await openTab('Overview');
  expect(await figure('Notes')).toBe(String(Object.keys(NOTES).length));
  expect(await figure('Links')).toBe('8');

  await openTab('Vault Health');
  await page.locator('::-p-text(Orphan Notes \\(Top 20\\))').wait();
  const orphans = await page.$$eval('tbody tr td:first-child', (cells) =>
    cells.map((cell) => cell.textContent),
  );
  expect(new Set(orphans)).toEqual(new Set(['Lonely', 'MOC']));
  expect(await app.api('resolveNotePath', 'MOC')).toBe('A/MOC.md');
  expect(await figure('Orphan Rate')).toBe('25%');
  expect(await figure('Broken Links')).toBe('1');

  await openTab('Writing');
  await expect.poll(() => page.$$('[role=img]:has(canvas)')).toHaveLength(4);
  expect(await figure('This Month')).toBe('8 notes');
});

test('a filter counts the notes of one folder on every tab', async () => {
  const { page } = app;
  await openTab('Writing');
  await page.select('label:first-of-type select', 'A');
  await expect.poll(() => figure('This Month')).toBe('3 notes');
  expect(await page.$$('.failure-box')).toHaveLength(0);
  await openTab('Overview');
  expect(await figure('Notes')).toBe('3');
});

test('the tooltips of the charts show names from notes as text', async () => {
  const { page } = app;
  await openTab('Overview');
  await page.select('label:first-of-type select', '');
  await expect.poll(() => figure('Notes')).toBe('8');
  const chart = await page.waitForSelector('[aria-label="Pareto (Tags)"]:has(canvas)');
  await expect
    .poll(async () => {
      await chart?.hover();
      await page.mouse.move(0, 0);
      await chart?.hover();
      return chart?.evaluate((element) => element.textContent);
    })
    .toContain('<img src=x');
  expect(await page.$$('img[src=x]')).toHaveLength(0);
});
