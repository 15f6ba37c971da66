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

/** URL blocklist: even a headless Chromium opens "mailto:" links in the person's mail program without asking. */
const WEB_ONLY_POLICY = {
  policy: { url_blocklist: ['*'], url_allowlist: ['http://*', 'https://*', 'about:*', 'blob:*', 'data:*'] },
};

/**
 * Cleanup process: waits until its stdin closes, which also happens when we are killed. Then it kills the browser with
 * all of its processes and removes the folder. Without a process id nothing is killed: 0 would mean its own group.
 */
const CLEANUP_SCRIPT = `
  const [browser, folder] = process.argv.slice(1);
  process.stdin.resume().on('close', () => {
    try { if (browser) process.kill(Number(browser), 'SIGKILL'); } catch {}
    require('node:fs').rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  });`;

/** Starts a headless browser with a temporary profile, so that its pages cannot get at the person's cookies. */
export function startThrowawayBrowser(userAgent: string): ThrowawayBrowser {
  const program = findBrowser();
  if (!program) throw new Error('No browser found: please install Chrome, Chromium or Edge');
  const folder = mkdtempSync(join(tmpdir(), 'page-'));
  const profile = join(folder, 'profile');
  mkdirSync(join(profile, 'Default'), { recursive: true });
  writeFileSync(join(profile, 'Default', 'Preferences'), JSON.stringify(WEB_ONLY_POLICY));

  const hasGroups = process.platform !== 'win32';
  const browser = spawn(program, [...ARGUMENTS, `--user-data-dir=${profile}`, `--user-agent=${userAgent}`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: { ...process.env, TMPDIR: folder, TEMP: folder, TMP: folder }, // its temporary files are removed, too
    detached: hasGroups, // its own process group, so that all its processes can be killed at once
  });
  browser.on('error', () => {}); // calls over the pipe reject instead
  const target = browser.pid === undefined ? '' : `${hasGroups ? -browser.pid : browser.pid}`;
  const cleanup = spawn(process.execPath, ['-e', CLEANUP_SCRIPT, '--', target, folder], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true, // outlives us, even when the terminal kills our whole process group
    windowsHide: true,
  });
  const cleaned = once(cleanup, 'exit');
  return {
    pipe: openDevtoolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable),
    async remove() {
      cleanup.stdin.end();
      await cleaned;
    },
  };
}
