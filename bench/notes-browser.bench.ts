/*
 * Opens the app on a large vault and takes the page's longest task in three situations: opening
 * the notes browser, notes changing on disk, and scrolling. They run in this order on one window,
 * and the later two need the list that the first one has opened. Nothing is measured until the
 * index is complete, as that work would otherwise mix with the figures.
 */
import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import type { Page } from 'puppeteer-core';

import { startModelEndpoint } from '../tests/support/model-endpoint';
import { modelSettings } from '../tests/support/model-settings';
import { type App, openApp } from '../tests/support/open-app';
import { removeFolder } from '../tests/support/remove-folder';
import { makeLargeVault } from './support/large-vault';
import { measureLongestTask } from './support/longest-task';
import { atMost, type Measurement } from './support/measurement';
import { until } from './support/until';

const SAVES = 6;

/** The longest task of the page while notes are browsed and another program saves one every second. */
export default async (): Promise<Measurement[]> => [
  ...(await measureVault(10_000, 50)),
  ...(await measureVault(50_000, 150)),
];

async function measureVault(noteCount: number, goalMs: number): Promise<Measurement[]> {
  // All notes in one folder, so that the list holds them all.
  const vault = makeLargeVault(noteCount, 'All');
  const model = await startModelEndpoint(); // without a model, the window would show the setup wizard
  const app = await openApp({ vault, settings: modelSettings(model) });
  try {
    await untilIndexed(app);
    const { page } = app;
    // The goal depends on the size of the vault, except for scrolling, which has to stay within 50
    // ms in both.
    const measure = async (what: string, work: () => Promise<unknown>, goal = goalMs) =>
      atMost(`${noteCount.toLocaleString('en')} notes: ${what}`, await measureLongestTask(page, work), goal);
    return [
      await measure('open the notes browser', async () => {
        await page.locator('aria/Notes[role="button"]').click();
        await page.locator('[role=treeitem] ::-p-text(All)').click();
        await page.waitForSelector('[role=option]');
      }),
      await measure('another program saves one every second', () => saveNotes(vault)),
      await measure('scroll', () => scroll(page), 50),
    ];
  } finally {
    await app.close();
    await model.close();
    await removeFolder(vault);
  }
}

async function untilIndexed(app: App): Promise<void> {
  await until('all notes are in the index', async () => Boolean((await app.api('dbGetStatus')).lastFullSync));
  await sleep(2000); // the file watcher starts after the index
}

async function saveNotes(vault: string): Promise<void> {
  for (let save = 0; save < SAVES; save++) {
    // Writes straight to the disk, so the app has to notice the change by itself. Each save goes
    // to another note: the last, with save = 5, to "topic 20/note 20.md". The folders must already
    // exist, because appending creates none.
    appendFileSync(join(vault, `All/0. Area/topic ${save * 4}/note ${save * 4}.md`), 'More.\n');
    // Also waits after the last save, so that the page's response to it is still measured.
    await sleep(1000);
  }
}

/**
 * Moves 400 pixels in each of 200 frames, up to 80,000 in all, and waits for a frame each time so
 * that the steps aren't merged into one jump.
 */
const scroll = (page: Page) =>
  page.evaluate(`(async () => {
    const list = document.querySelector('[role=listbox]');
    for (let frame = 0; frame < 200; frame++) {
      list.scrollTop += 400;
      await new Promise(requestAnimationFrame);
    }
  })()`);
