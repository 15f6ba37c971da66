import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

import { tryTo } from '../../shared/values';
import { type DevtoolsPipe, openDevtoolsPipe } from './devtools-pipe';
import { utf8Locale } from './system/utf8-locale';

/** The one way to start a browser, for the window, the companion and hidden pages. */

export interface BrowserProcess {
  child: ChildProcess;
  pipe: DevtoolsPipe;
  /** Resolves with the exit code when the process has exited or could not be started. */
  ended: Promise<number | null>;
  /** What the browser printed last: after a failed start, its reason. */
  lastWords(): string;
}

export interface BrowserProgram {
  program: string;
  /** The browser's user data directory, where pages store their data. */
  profile: string;
  args: string[];
  env?: NodeJS.ProcessEnv;
}

const ARGUMENTS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-sync',
  // No system keychain: nothing in these profiles is worth a password prompt.
  '--password-store=basic',
  '--use-mock-keychain',
  '--test-type', // hides the warning bar about unusual arguments
  // The browser does not start as root with a sandbox.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  // Started by an administrator, the browser would start itself again with fewer rights, and the pipe would be lost.
  ...(process.platform === 'win32' ? ['--do-not-de-elevate'] : []),
];

const START_AGAIN_AFTER_MS = 100;
const ATTEMPTS_WHILE_IN_USE = 50;
const OTHER_ATTEMPTS = 3;
/** Exit codes of a browser that found its profile in use: it handed its arguments over, or was refused. */
const PROFILE_IN_USE: (number | null)[] = [0, 21];

export function spawnBrowser({ program, profile, args, env = process.env }: BrowserProgram): BrowserProcess {
  const child = spawn(program, [`--user-data-dir=${profile}`, ...ARGUMENTS, ...args], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // A process group of its own: signals of the terminal reach only us, and we let the browser save before it exits.
    detached: process.platform !== 'win32',
    env: { ...env, ...utf8Locale() },
  });
  let printed = '';
  child.stderr?.setEncoding('utf8').on('data', (text: string) => (printed = (printed + text).slice(-2_000)));
  return {
    child,
    pipe: openDevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable),
    ended: once(child, 'exit').then(
      ([code]) => code as number | null,
      () => null,
    ),
    lastWords: () => lastMessages(printed),
  };
}

/** A second process with the same profile hands its arguments to the running browser, and exits. */
export function handToRunningBrowser({ program, profile, args }: BrowserProgram): ChildProcess {
  const helper = spawn(program, [`--user-data-dir=${profile}`, ...args], { stdio: 'ignore' });
  helper.on('error', () => {});
  return helper;
}

/** Printed at any moment on a computer without a message bus. It never keeps a window from opening. */
const NOISE = /^Failed to connect to the bus/;

/** The last two lines without their process, time and place in the browser's code: the reason and what follows from it. */
function lastMessages(printed: string): string {
  const lines = printed.split('\n').map((line) => line.replace(/^\[[^\]]*\]\s*/, '').trim());
  return lines
    .filter((line) => line !== '' && !NOISE.test(line))
    .slice(-2)
    .map((line) => line.replace(/\.?$/, '.'))
    .join(' ');
}

/**
 * Starts a browser and connects to it: `connect` gets each process that is tried, and rejects when it has ended. Retries
 * while the profile is locked by a browser that is still exiting, e.g. after our process was killed.
 */
export async function startBrowserProcess<Connection>(
  options: BrowserProgram,
  connect: (browser: BrowserProcess) => Promise<Connection>,
): Promise<Connection> {
  mkdirSync(options.profile, { recursive: true, mode: 0o700 });
  removeForeignLock(options.profile);
  for (let attempt = 1; ; attempt++) {
    const browser = spawnBrowser(options);
    try {
      return await connect(browser);
    } catch (cause) {
      const isInUse = PROFILE_IN_USE.includes(await browser.ended);
      await sleep(START_AGAIN_AFTER_MS); // its last words arrive meanwhile, too
      if (attempt >= (isInUse ? ATTEMPTS_WHILE_IN_USE : OTHER_ATTEMPTS)) {
        throw new Error(browser.lastWords() || `${options.program} does not start`, { cause });
      }
    }
  }
}

/**
 * The browser refuses a profile that another computer has locked, and takes its own one for another after it was renamed,
 * which some networks do. Only one instance of the program uses the profile, so such a lock was left behind.
 */
function removeForeignLock(profile: string): void {
  const owner = tryTo(() => readlinkSync(join(profile, 'SingletonLock'))); // "host name-process id"; not on Windows
  if (owner === undefined || owner.replace(/-\d+$/, '') === hostname()) return;
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
    rmSync(join(profile, name), { force: true });
  }
}
