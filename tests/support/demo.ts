/*
 * Shows the program with sample data, either to a person or to a camera. Both ways run inside
 * withSampleWorld, which creates the vault and the fake model, lends them to a callback and
 * removes them when it settles. The callback must therefore not return before the program has
 * ended.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import type { Page } from 'puppeteer-core';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../src/shared/default-settings';
import type { AppSettings } from '../../src/shared/types/settings';
import { startModelEndpoint } from './model-endpoint';
import { modelSettings } from './model-settings';
import { type App, openApp, PROGRAM } from './open-app';
import { prepareHome } from './prepare-home';
import { removeFolder } from './remove-folder';
import { sampleSchedule } from './sample-schedule';
import { copySampleVault } from './sample-vault';
import { spreadNoteDates } from './spread-note-dates';

const WORD_EVERY_MS = 12;

/** Runs the program with a temporary sample vault and a fake model until the person closes it. */
export async function openDemo(settings: Partial<AppSettings>): Promise<void> {
  await withSampleWorld(settings, async (world) => {
    const { home, env } = prepareHome(world);
    const program = spawn(process.execPath, [PROGRAM], { env, stdio: 'inherit' });
    // With these listeners Node no longer exits on the signal itself, so this process outlives the
    // program and can still clean up.
    const forward = (signal: NodeJS.Signals) => program.kill(signal);
    process.on('SIGINT', forward).on('SIGTERM', forward);
    const ended = new AbortController();
    // Not awaited, so the program is usable meanwhile; the abort below stops the work once the
    // program has exited.
    spreadNoteDates(world.vault, ended.signal).catch(() => {}); // without them the charts are only less beautiful
    await once(program, 'exit');
    ended.abort();
    await removeFolder(home);
  });
}

export interface Shot {
  file: string;
  /**
   * Without a view, the newest conversation is shown.
   */
  view?: string;
  width: number;
  height: number;
}

/** Takes a screenshot of that window. */
export async function shootDemo(settings: Partial<AppSettings>, shot: Shot): Promise<void> {
  await withSampleWorld(settings, async (world) => {
    const app = await openApp(world);
    try {
      // Awaited here, unlike in openDemo, so that the dates are in place before the picture is
      // taken.
      await spreadNoteDates(world.vault);
      await app.page.setViewport({ width: shot.width, height: shot.height });
      if (shot.view) await app.page.goto(`http://app.localhost/?view=${shot.view}`);
      else await openNewestConversation(app);
      await waitUntilStable(app.page);
      await app.page.screenshot({ path: shot.file as `${string}.png` });
    } finally {
      // Runs after a failure too, and before withSampleWorld deletes the vault that the program
      // uses.
      await app.close();
    }
  });
}

async function withSampleWorld(
  settings: Partial<AppSettings>,
  work: (world: { vault: string; settings: Partial<AppSettings> }) => Promise<void>,
): Promise<void> {
  const vault = copySampleVault();
  const model = await startModelEndpoint({ delayMs: WORD_EVERY_MS });
  try {
    const memorySystem = { ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: true, embeddingModelId: 'embedding' };
    const own = { ...modelSettings(model), memorySystem, schedule: sampleSchedule() };
    // Settings of the caller replace the sample ones key by key; a memorySystem of theirs is not
    // merged with this one.
    await work({ vault, settings: { ...own, ...settings } });
  } finally {
    await model.close();
    await removeFolder(dirname(vault));
  }
}

/** As at a start after a day of work: the chat opens with the conversation that was open last. */
async function openNewestConversation({ api, page }: App): Promise<void> {
  const [newest] = await api('conversationList');
  // Stored before the reload, because the page has to find the id when it starts again.
  await page.evaluate(`localStorage.setItem('marigrove:last-active-conversation-id', '${newest?.id}')`);
  await page.reload();
}

/** Waits until the number of elements on the page has been stable for a second. */
async function waitUntilStable(page: Page): Promise<void> {
  const countNodes = () => page.evaluate('document.querySelectorAll("*").length');
  // Ten equal counts in a row, 100 ms apart, make the second; a change sets still back to 0. After
  // 100 tries, about ten seconds, it returns without an error, so a page that keeps changing
  // delays the screenshot but does not prevent it.
  for (let last = await countNodes(), still = 0, tries = 0; still < 10 && tries < 100; tries++) {
    await wait(100);
    const now = await countNodes();
    still = now === last ? still + 1 : 0;
    last = now;
  }
}
