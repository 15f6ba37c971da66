import type { Page } from 'puppeteer-core';

import { modelSettings } from '../tests/support/model-settings';
import { openApp } from '../tests/support/open-app';
import { removeFolder } from '../tests/support/remove-folder';
import { spreadNoteDates } from '../tests/support/spread-note-dates';
import { makeLargeVault } from './support/large-vault';
import { atMost, type Measurement } from './support/measurement';
import { untilPainted } from './support/until';

const ROUNDS = 5;
/** A model endpoint that does not exist: without any, the window would show its first-run steps. */
const NO_ENDPOINT = { url: 'http://127.0.0.1:9', apiKey: '' };

/** The dashboard of 10,000 notes: how soon all charts are drawn, and whether a filter holds up the window. */
export default async function measure(): Promise<Measurement[]> {
  const vault = makeLargeVault(10_000);
  const app = await openApp({ vault, settings: modelSettings(NO_ENDPOINT) });
  try {
    await spreadNoteDates(vault);
    const openings: number[] = [];
    const stalls: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await app.restart(); // the first opening also loads the chart library and starts the query process
      await app.api('dbFullSync'); // otherwise it would compete with the sync of the start
      await app.page.waitForSelector('aria/Dashboard[role="button"]');
      openings.push(await timeOpening(app.page));
      const frames: number[] = [];
      for (const folder of ['1. Area', '2. Area', '']) frames.push(await longestFrame(app.page, folder));
      stalls.push(Math.max(...frames));
    }
    // The best round: other programs can only make it slower.
    return [
      atMost('Open the dashboard of 10,000 notes, until all is drawn', Math.min(...openings), 1000),
      atMost('Longest frame while its filter changes', Math.min(...stalls), 50),
    ];
  } finally {
    await app.close();
    await removeFolder(vault);
  }
}

/** The five cards of the first tab have a canvas each. */
const ALL_DRAWN = untilPainted(
  'five charts are drawn',
  `document.querySelectorAll('main section [role=img]:has(canvas)').length === 5`,
);

const timeOpening = (page: Page) =>
  page.evaluate(`(async () => {
    const started = performance.now();
    document.querySelector('nav [aria-label="Dashboard"]').click();
    await ${ALL_DRAWN};
    return performance.now() - started;
  })()`) as Promise<number>;

const longestFrame = (page: Page, folder: string) =>
  page.evaluate(`(async () => {
    const choice = document.querySelector('main select');
    choice.value = ${JSON.stringify(folder)};
    choice.dispatchEvent(new Event('change', { bubbles: true }));
    let longest = 0;
    let last = performance.now();
    for (const end = last + 1500; last < end;) {
      const now = await new Promise(requestAnimationFrame);
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  })()`) as Promise<number>;
