import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import puppeteer, { type Page } from 'puppeteer-core';

const TIMEOUT_MS = 30_000;

/** The file to which a browser writes its remote debugging port. */
export const portFile = (dataFolder: string) => join(dataFolder, 'profile', 'DevToolsActivePort');

/** Connects Puppeteer to the first page of a main window that is just opening, once its bridge object exists. */
export async function connectToPage(dataFolder: string, hasFailed = () => false): Promise<Page> {
  const giveUpAt = Date.now() + TIMEOUT_MS;
  const until = async <Value>(look: () => Value | undefined | Promise<Value | undefined>) => {
    for (;;) {
      const value = await look();
      if (value !== undefined) return value;
      if (hasFailed() || Date.now() > giveUpAt) throw new Error('No window appears');
      await sleep(10);
    }
  };
  const browserWSEndpoint = await until(() => readEndpoint(portFile(dataFolder)));
  const browser = await puppeteer.connect({ browserWSEndpoint, defaultViewport: null });
  return until(async () => {
    const isMain = (url: string) => url.startsWith('http://app.localhost/') && !url.includes('windowType=');
    const page = (await browser.pages()).find((open) => isMain(open.url()));
    // Fails while the page navigates from one document to the next.
    const hasBridge = await page?.evaluate(() => 'api' in globalThis).catch(() => false);
    if (!page || !hasBridge) return undefined;
    page.setDefaultTimeout(Number(process.env.PAGE_TIMEOUT_MS) || TIMEOUT_MS); // for elements that do not appear
    page.setDefaultNavigationTimeout(TIMEOUT_MS);
    return page;
  });
}

function readEndpoint(file: string): string | undefined {
  try {
    const [port, path] = readFileSync(file, 'utf8').split('\n');
    return path && `ws://127.0.0.1:${port}${path}`;
  } catch {
    return undefined; // the browser is still starting
  }
}
