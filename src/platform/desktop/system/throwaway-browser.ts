import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { spawnBrowser } from '../browser-process';
import type { DevtoolsPipe } from '../devtools-pipe';
import { findBrowser, folderForBrowser } from './find-browser';

export interface ThrowawayBrowser {
  pipe: DevtoolsPipe;
  /** Ends the browser, whatever it is doing, and resolves when nothing is left of it on the disk. */
  remove(): Promise<void>;
}

const ARGUMENTS = [
  '--headless',
  '--disable-extensions',
  '--block-new-web-contents', // no further windows
  '--mute-audio',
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
export function startThrowawayBrowser(userAgent: string, languages = 'en'): ThrowawayBrowser {
  const program = findBrowser();
  if (!program) throw new Error('No browser found: please install Chrome, Chromium or Edge');
  const parent = folderForBrowser(program, tmpdir());
  mkdirSync(parent, { recursive: true });
  const folder = mkdtempSync(join(parent, 'page-'));
  const profile = join(folder, 'profile');
  mkdirSync(join(profile, 'Default'), { recursive: true });
  writeFileSync(join(profile, 'Default', 'Preferences'), JSON.stringify(WEB_ONLY_POLICY));

  const { child, pipe } = spawnBrowser({
    program,
    profile,
    args: [...ARGUMENTS, `--user-agent=${userAgent}`, `--accept-lang=${languages}`],
    env: { ...process.env, TMPDIR: folder, TEMP: folder, TMP: folder }, // its temporary files are removed, too
  });
  // Its process group, so that all its processes can be killed at once.
  const target = child.pid === undefined ? '' : `${process.platform === 'win32' ? child.pid : -child.pid}`;
  const cleanup = spawn(process.execPath, ['-e', CLEANUP_SCRIPT, '--', target, folder], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true, // outlives us, even when the terminal kills our whole process group
    windowsHide: true,
  });
  const cleaned = once(cleanup, 'exit');
  return {
    pipe,
    async remove() {
      cleanup.stdin.end();
      await cleaned;
    },
  };
}
