import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';

import { openDevtoolsPipe, type DevtoolsPipe } from '../devtools-pipe';
import { findBrowser } from './find-browser';

export interface ThrowawayBrowser {
  pipe: DevtoolsPipe;
  /** Ends the browser, whatever it is doing, and resolves when nothing is left of it on the disk. */
  remove(): Promise<void>;
}

const ARGUMENTS = [
  '--headless',
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--block-new-web-contents', // no further windows
  '--mute-audio',
  '--password-store=basic',
  '--use-mock-keychain',
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), // the browser does not start for root otherwise
];

/** Chromium hands "mailto:" to the person's mail program without a question, even from a page that nobody sees. */
const ONLY_THE_WEB = {
  policy: { url_blocklist: ['*'], url_allowlist: ['http://*', 'https://*', 'about:*', 'blob:*', 'data:*'] },
};

/**
 * Waits until we let go of its input, which also happens when we are killed. Then it ends the browser with all of its
 * processes and removes the folder. A browser that could not be started has no number, and 0 would mean ourselves.
 */
const CLEANER = `
  const [browser, folder] = process.argv.slice(1);
  process.stdin.resume().on('close', () => {
    try { if (browser) process.kill(Number(browser), 'SIGKILL'); } catch {}
    require('node:fs').rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  });`;

/** A browser without a window and without a past, for pages that must not get near the person's own. */
export function startThrowawayBrowser(userAgent: string): ThrowawayBrowser {
  const program = findBrowser();
  if (!program) throw new Error('No browser found: please install Chrome, Chromium or Edge');
  const folder = mkdtempSync(join(tmpdir(), 'page-'));
  const profile = join(folder, 'profile');
  mkdirSync(join(profile, 'Default'), { recursive: true });
  writeFileSync(join(profile, 'Default', 'Preferences'), JSON.stringify(ONLY_THE_WEB));

  const hasGroups = process.platform !== 'win32';
  const browser = spawn(program, [...ARGUMENTS, `--user-data-dir=${profile}`, `--user-agent=${userAgent}`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: { ...process.env, TMPDIR: folder, TEMP: folder, TMP: folder }, // what it puts down there goes too
    detached: hasGroups, // a group of its own, so that all its processes can be ended at once
  });
  browser.on('error', () => {}); // the pipe tells that it has ended
  const target = browser.pid === undefined ? '' : `${hasGroups ? -browser.pid : browser.pid}`;
  const cleaner = spawn(process.execPath, ['-e', CLEANER, '--', target, folder], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true, // outlives us, also when the terminal ends our whole group
    windowsHide: true,
  });
  const cleaned = once(cleaner, 'exit');
  return {
    pipe: openDevtoolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable),
    async remove() {
      cleaner.stdin.end();
      await cleaned;
    },
  };
}
