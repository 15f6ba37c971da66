import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import type { Page } from 'puppeteer-core';

import { type ModelEndpoint, startModelEndpoint } from '../tests/support/model-endpoint';
import { modelSettings } from '../tests/support/model-settings';
import { openApp } from '../tests/support/open-app';
import { pressKeys } from '../tests/support/press-keys';
import { removeFolder } from '../tests/support/remove-folder';
import { writeConversations } from '../tests/support/sample-conversations';
import { measureLongestTask } from './support/longest-task';
import { atMost, compare, type Measurement } from './support/measurement';
import { until, untilPainted } from './support/until';

const TEXT = `## When to sow

Tomatoes can go out **after the ice saints**, around the middle of May. Basil waits until June, *even inside*.

| Plant | Out from | Water |
|---|---|---|
| Tomato | 15 May | daily |
| Chard | now | when dry |

1. Move the chard first.
2. Tie the tomatoes to the rail before the first storm.

\`\`\`ts
const nights = forecast.filter(({ low }) => low < 8);
\`\`\`

`;
const ANSWER_CHARS = 60_000;
const STEPS = 2000;
const ROUNDS = 7;
/** The rest of the last conversation arrives meanwhile, which is not measured. */
const REST_LOADS_MS = 3000;

/** Time to open a long conversation, and the longest task of the page while an answer streams quickly. */
export default async function measure(): Promise<Measurement[]> {
  const vault = mkdtempSync(join(tmpdir(), 'conversation-screen-'));
  for (let round = 1; round <= ROUNDS; round++) {
    for (const messages of [50, 2000]) writeConversation(vault, `Garden ${messages}, ${round}`, messages);
  }
  const model = await startModelEndpoint();
  const app = await openApp({ vault, settings: modelSettings(model) });
  try {
    await app.page.waitForSelector('::-p-text(Garden 2000, 1)');
    let [short, long] = [0, 0]; // each is opened for the first time
    return [
      await compare('Show the end of 2,000 messages (23 MB) instead of 50', {
        limit: () => open(app.page, `Garden 50, ${++short}`),
        program: () => open(app.page, `Garden 2000, ${++long}`),
        goal: 1.2,
        rounds: ROUNDS,
      }),
      atMost('Busiest moment of the page while 60 KB are written', await longestTask(app.page, model), 50),
    ];
  } finally {
    await app.close();
    await model.close();
    await removeFolder(vault);
  }
}

function writeConversation(vault: string, title: string, messages: number): void {
  const long = TEXT.repeat(46);
  const short = TEXT.repeat(3); // so that there is as much to draw in both
  writeConversations(vault, [
    {
      title,
      hoursAgo: 1,
      question: 'Where do I begin?',
      more: Array.from({ length: messages }, (_, index) =>
        index % 2 ? (index < messages - 50 ? long : short) : 'And then?',
      ),
    },
  ]);
}

/** Time from the click to the first paint of the conversation. */
async function open(page: Page, title: string): Promise<number> {
  await sleep(REST_LOADS_MS);
  return page.evaluate(`(async () => {
    const row = [...document.querySelectorAll('*')].findLast(({ textContent }) => textContent === '${title}');
    const last = document.querySelector('[data-message-id]');
    const startedAt = performance.now();
    row.click();
    await ${untilPainted('the conversation is shown', "!last?.isConnected && document.querySelector('[data-message-id]')")};
    return performance.now() - startedAt;
  })()`) as Promise<number>;
}

/** Processor time of the longest task on the page's main thread, while an answer streams and somebody types. */
async function longestTask(page: Page, model: ModelEndpoint): Promise<number> {
  const text = TEXT.repeat(Math.ceil(ANSWER_CHARS / TEXT.length)).slice(0, ANSWER_CHARS);
  const size = ANSWER_CHARS / STEPS;
  model.reply({
    text: Array.from({ length: STEPS }, (_, step) => text.slice(step * size, (step + 1) * size)),
    delayMs: 5,
  });
  await sleep(REST_LOADS_MS);
  await page.focus('[role=textbox]');
  await page.keyboard.type('Write a lot');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[role=log][aria-busy=true]');
  const typeALine = async () => {
    await page.keyboard.type('and so on', { delay: 50 });
    await pressKeys(page, ['Shift+Enter']); // the composer grows, which must not style the answer anew
  };
  return measureLongestTask(page, () =>
    until('the answer has ended', async () => {
      await typeALine();
      return !(await page.$('[role=log][aria-busy=true]'));
    }),
  );
}
