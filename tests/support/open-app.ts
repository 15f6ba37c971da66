import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

import { uneval } from 'devalue';
import type { Page } from 'puppeteer-core';

import type { BridgeApi } from '../../src/bridge/api';
import { connectToPage, portFile } from './connect-to-page';
import { prepareHome, type HomeOptions } from './prepare-home';
import { removeFolder } from './remove-folder';

export interface AppOptions extends HomeOptions {
  env?: NodeJS.ProcessEnv;
}

type Members = Omit<BridgeApi, 'isPetWindow'>;
type EventMember = Extract<keyof Members, `on${Capitalize<string>}`>;
type Payload<Member extends EventMember> = Parameters<Parameters<Members[Member]>[0]>[0];

export type App = Awaited<ReturnType<typeof openApp>>;

export const PROGRAM = fileURLToPath(new URL('../../dist/main/index.js', import.meta.url));

/** Like `startApp` of app.ts, for callers other than tests, which have to close the program themselves. */
export async function openApp(options: AppOptions = {}) {
  const { home, env, dataFolder } = prepareHome(options);

  let program: ChildProcess;
  let page: Page;
  let output = '';
  let startedAt = 0;

  async function start(): Promise<void> {
    rmSync(portFile(dataFolder), { force: true });
    startedAt = Date.now();
    program = spawn(process.execPath, [PROGRAM], {
      env: { ...env, MARIGROVE_INVISIBLE: '1', MARIGROVE_DEBUGGING: '1', ...options.env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    for (const stream of [program.stdout, program.stderr]) stream?.on('data', (text) => (output += text));
    try {
      page = await connectToPage(dataFolder, () => program.exitCode !== null);
    } catch (error) {
      throw new Error(`The program did not start. It said:\n${output}`, { cause: error });
    }
    await followPage();
  }

  async function followPage(): Promise<void> {
    await page.evaluateOnNewDocument(recordEvents);
    await page.evaluate(recordEvents);
  }

  async function end(signal: NodeJS.Signals): Promise<void> {
    await page?.browser().disconnect();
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
    get pid() {
      return program.pid ?? 0;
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
    /** The recorded payloads of this event since the page was loaded, in order. */
    events: <Member extends EventMember>(member: Member): Promise<Payload<Member>[]> =>
      page.evaluate(`recordedEvents.${member}`) as Promise<Payload<Member>[]>,
    async restart(): Promise<void> {
      await end('SIGTERM');
      await start();
    },
    /** Closes the window as a person does; the program goes on. */
    async closeWindow(): Promise<void> {
      await page.close();
      rmSync(portFile(dataFolder), { force: true });
    },
    /** Opens the window again, by a second start of the program. */
    async openWindow(): Promise<void> {
      await promisify(execFile)(process.execPath, [PROGRAM], { env, timeout: 20_000 });
      page = await connectToPage(dataFolder);
      await followPage();
    },
    /** Kills the process without any cleanup, as in a power cut. `restart` starts it again. */
    kill: () => end('SIGKILL'),
    close,
  };
}

/** Runs in the page. */
function recordEvents(): void {
  const page = globalThis as unknown as {
    api: Record<string, (callback: (payload: unknown) => void) => void>;
    recordedEvents: Record<string, unknown[]>;
  };
  page.recordedEvents = {};
  for (const [member, subscribe] of Object.entries(page.api)) {
    if (!/^on[A-Z]/.test(member)) continue;
    const payloads: unknown[] = (page.recordedEvents[member] = []);
    subscribe((payload) => payloads.push(payload));
  }
}
