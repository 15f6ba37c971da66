import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from 'puppeteer-core';

import { modelSettings } from '../tests/support/model-settings';
import { type App, openApp } from '../tests/support/open-app';
import { removeFolder } from '../tests/support/remove-folder';
import { writeConversations } from '../tests/support/sample-conversations';
import { compare, type Measurement } from './support/measurement';

/** Processor time of the page with 1,000 conversations in the list, compared with 100. */
export default async function measure(): Promise<Measurement[]> {
  const few = await openList(100);
  const many = await openList(1000);
  try {
    return [
      await compare('Scroll through 1,000 conversations', {
        limit: () => workOf(few, scroll),
        program: () => workOf(many, scroll),
        goal: 1.3,
        rounds: 9,
      }),
      await compare('Search them, letter by letter', {
        limit: () => workOf(few, search),
        program: () => workOf(many, search),
        goal: 2,
        rounds: 9,
      }),
    ];
  } finally {
    for (const { app, vault } of [few, many]) {
      await app.close();
      await removeFolder(vault);
    }
  }
}

/** A model endpoint that does not exist: without any, the window would show its first-run steps. */
const NO_ENDPOINT = { url: 'http://127.0.0.1:9', apiKey: '' };

interface OpenList {
  app: App;
  vault: string;
}

async function openList(count: number): Promise<OpenList> {
  const vault = mkdtempSync(join(tmpdir(), 'conversation-list-'));
  const titles = Array.from({ length: count }, (_, number) => `About the river ${number}`);
  writeConversations(
    vault,
    titles.map((title, hoursAgo) => ({ title, hoursAgo, question: 'Where does it begin?' })),
  );
  const app = await openApp({ vault, settings: modelSettings(NO_ENDPOINT) });
  await app.page.waitForSelector('::-p-text(About the river 0)');
  return { app, vault };
}

/** Processor time that the page needed, which does not depend on other processes. */
async function workOf({ app: { page } }: OpenList, work: (page: Page) => Promise<unknown>): Promise<number> {
  const { TaskDuration: before = 0 } = await page.metrics();
  await work(page);
  const { TaskDuration: after = 0 } = await page.metrics();
  return (after - before) * 1000;
}

/** Scrolls down and up again, over as many rows as the short list has. */
const scroll = (page: Page) =>
  page.evaluate(`(async () => {
    for (let step = 0; step < 80; step++) {
      document.querySelector('.list-scroller').scrollBy(0, step < 40 ? 60 : -60);
      await new Promise(requestAnimationFrame);
    }
  })()`);

async function search(page: Page): Promise<void> {
  await page.focus('[type=search]');
  await page.keyboard.type('river 9');
  for (let letter = 0; letter < 7; letter++) await page.keyboard.press('Backspace');
}
