/*
 * Sends the drag through the DevTools protocol, which accepts a real file path, as enter, over and
 * drop in that order at one point of the composer.
 */
import type { Page } from 'puppeteer-core';

/** Drags a file from outside the window onto the composer. */
export async function dropFile(page: Page, file: string): Promise<void> {
  const devTools = await page.createCDPSession();
  const { x, y } = await (await page.waitForSelector('[role=textbox]'))!.clickablePoint();
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await devTools.send('Input.dispatchDragEvent', { type, x, y, data });
  }
  await devTools.detach();
}
