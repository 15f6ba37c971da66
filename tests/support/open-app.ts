import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

import { uneval } from 'devalue';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';

import type { BridgeApi } from '../../src/bridge/api';
import { furnishHome, type HomeOptions } from './furnish-home';
import { removeFolder } from './remove-folder';

export interface AppOptions extends HomeOptions {
  env?: NodeJS.ProcessEnv;
}

type Members = Omit<BridgeApi, 'isPetWindow'>;
type EventMember = Extract<keyof Members, `on${Capitalize<string>}`>;
type Payload<Member extends EventMember> = Parameters<Parameters<Members[Member]>[0]>[0];

export type App = Awaited<ReturnType<typeof openApp>>;

export const PROGRAM = fileURLToPath(new URL('../../dist/main/index.js', import.meta.url));
const PAGE = 'http://app.localhost/';
const START_TIMEOUT_MS = 30_000;

/** The program behind `startApp` of app.ts, for callers that are no tests: they close it themselves. */
export async function openApp(options: AppOptions = {}) {
  const { home, env, dataFolder } = furnishHome(options);

  let program: ChildProcess;
  let browser: Browser | undefined;
  let page: Page;
  let output = '';
  let startedAt = 0;

  async function start(): Promise<void> {
    const portFile = join(dataFolder, 'profile', 'DevToolsActivePort');
    rmSync(portFile, { force: true });
    startedAt = Date.now();
    program = spawn(process.execPath, [PROGRAM], {
      env: { ...env, MARIGROVE_INVISIBLE: '1', MARIGROVE_DEBUGGING: '1', ...options.env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    for (const stream of [program.stdout, program.stderr]) stream?.on('data', (text) => (output += text));

    const giveUpAt = Date.now() + START_TIMEOUT_MS;
    const until = async <Value>(look: () => Value | undefined | Promise<Value | undefined>) => {
      for (;;) {
        const value = await look();
        if (value !== undefined) return value;
        if (program.exitCode !== null || Date.now() > giveUpAt)
          throw new Error(`No window appears.\n${output}`);
        await sleep(10);
      }
    };
    const browserWSEndpoint = await until(() => readEndpoint(portFile));
    const connected = await puppeteer.connect({ browserWSEndpoint, defaultViewport: null });
    browser = connected;
    page = await until(async () => (await connected.pages()).find((open) => open.url().startsWith(PAGE)));
    await page.evaluateOnNewDocument(recordEvents);
    await until(() => page.evaluate(recordEvents).catch(() => undefined)); // it may be on its way to another document
  }

  async function end(signal: NodeJS.Signals): Promise<void> {
    await browser?.disconnect();
    if (program.exitCode !== null || program.signalCode !== null) return;
    const exited = once(program, 'exit');
    program.kill(signal);
    await exited;
  }

  async function close(): Promise<void> {
    await end('SIGTERM');
    if (home !== options.home) await removeFolder(home);
  }

  await start().catch(async (error) => {
    await close();
    throw error;
  });
  return {
    home,
    dataFolder,
    get page() {
      return page;
    },
    /** When the program was started last, in epoch milliseconds. */
    get startedAt() {
      return startedAt;
    },
    /** All that the program printed since its first start. */
    get output() {
      return output;
    },
    /** Calls a member of the bridge object inside the page. */
    api: <Member extends keyof Members>(
      member: Member,
      ...args: Parameters<Members[Member]>
    ): Promise<Awaited<ReturnType<Members[Member]>>> =>
      page.evaluate(`api.${member}(...${uneval(args)})`) as Promise<Awaited<ReturnType<Members[Member]>>>,
    /** What this event has brought to the page so far, in order. */
    events: <Member extends EventMember>(member: Member): Promise<Payload<Member>[]> =>
      page.evaluate(`recordedEvents.${member}`) as Promise<Payload<Member>[]>,
    async restart(): Promise<void> {
      await end('SIGTERM');
      await start();
    },
    /** As when the power fails: nothing is tidied up. `restart` starts it again. */
    kill: () => end('SIGKILL'),
    close,
  };
}

function readEndpoint(portFile: string): string | undefined {
  try {
    const [port, path] = readFileSync(portFile, 'utf8').split('\n');
    return path && `ws://127.0.0.1:${port}${path}`;
  } catch {
    return undefined; // the browser is still starting
  }
}

/** Runs in the page; answers true once the bridge object is there and its events are being recorded. */
function recordEvents(): true | undefined {
  const page = globalThis as unknown as {
    api?: Record<string, (callback: (payload: unknown) => void) => void>;
    recordedEvents?: Record<string, unknown[]>;
  };
  if (!page.api) return undefined;
  if (page.recordedEvents) return true;
  page.recordedEvents = {};
  for (const [member, subscribe] of Object.entries(page.api)) {
    if (!/^on[A-Z]/.test(member)) continue;
    const payloads: unknown[] = (page.recordedEvents[member] = []);
    subscribe((payload) => payloads.push(payload));
  }
  return true;
}
