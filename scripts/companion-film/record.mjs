/*
 * Plays the drawing once in real time on a canvas in a browser page and writes the recorded film
 * into `resources`. Node starts the browser and hands `record` to the page; the film comes back as
 * base64 text, because `evaluate` returns serialized values and not raw bytes. The program must
 * have been built, since the browser is looked up with a module from `dist`.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

import puppeteer from 'puppeteer-core';

import { root } from '../project.mjs';

/** Records the film of the desktop companion after its drawing has changed. The browser's recorder keeps transparency. */

const FILM = `${root}resources/bramble-creature-idle.webm`;
const LENGTH_MS = 4000;

const { findBrowser } = await import(`${root}dist/main/find-browser.js`);
const browser = await puppeteer.launch({
  executablePath: findBrowser(),
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
});
const page = await browser.newPage();
const drawing = await readFile(fileURLToPath(new URL('drawing.js', import.meta.url)), 'utf8');
// Names in a module are not global, so the added line puts the function on `window`.
await page.addScriptTag({ type: 'module', content: `${drawing}\nwindow.drawCompanion = drawCompanion;` });
await page.waitForFunction('window.drawCompanion');
const film = await page.evaluate(record, LENGTH_MS);
await writeFile(FILM, Buffer.from(film, 'base64'));
await browser.close();

/** Runs in the page. */
async function record(lengthMs) {
  const canvas = Object.assign(document.createElement('canvas'), { width: 264, height: 264 });
  const context = canvas.getContext('2d');
  context.scale(2, 2);
  window.drawCompanion(context, 0);
  const recorder = new MediaRecorder(canvas.captureStream(30), {
    mimeType: 'video/webm;codecs=vp9',
    videoBitsPerSecond: 900_000,
  });
  const pieces = [];
  recorder.ondataavailable = ({ data }) => pieces.push(data);
  const stopped = new Promise((resolve) => (recorder.onstop = resolve));
  recorder.start();
  const start = performance.now();
  await new Promise((resolve) => {
    const draw = () => {
      // The limit makes the last frame exactly 1, however late it is drawn.
      const t = Math.min(1, (performance.now() - start) / lengthMs);
      window.drawCompanion(context, t);
      if (t < 1) requestAnimationFrame(draw);
      else setTimeout(resolve, 100);
    };
    draw();
  });
  recorder.stop();
  // The recorder delivers its last piece before `onstop`.
  await stopped;
  const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer());
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}
