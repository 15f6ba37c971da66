import { readFileSync, rmSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import type { PageState } from '../../shared/wire';
import { type Browser, startBrowser } from './browser';
import type { DesktopWindow, WindowOptions } from './types';
import { type Shell, createDesktopWindow } from './window';

export interface DesktopOptions {
  /** In the title of a window until its page says another. */
  name: string;
  /** The browser's program file. */
  browser: string;
  browserArguments?: string[];
  isInvisible?: boolean;
  /** Where the browser keeps what pages store. */
  dataFolder: string;
  /** Every window shows the "index.html" in it. */
  pageFolder: string;
  /** The file with the script that runs in every page before the page's own. */
  bridgeScript: string;
  /** Answers a request of a page; what it throws rejects the call there. */
  answer: (window: DesktopWindow, channel: string, args: unknown[]) => unknown;
  /** Whether what travels on this channel may lie in a file for a moment, which is faster. Never for secrets. */
  mayTouchDisk: (channel: string) => boolean;
  /** An http or https address that a page, or a web page embedded in one, wants to open in a new window. */
  openLink: (url: string, isEmbedded: boolean) => void;
  report: (text: string, error?: unknown) => void;
}

export type Desktop = ReturnType<typeof startDesktop>;

const QUIT_TIMEOUT_MS = 3_000;

/** Starts the browser at once; its first window is there half a second later, and `createWindow` makes use of it. */
export function startDesktop(options: DesktopOptions) {
  const { dataFolder, report } = options;
  const isVisible = !options.isInvisible && hasDisplay();
  const colorFile = join(dataFolder, 'frame-color');
  const parcelFolder = join(dataFolder, 'parcels');
  const windows = new Set<DesktopWindow>();
  const preferenceListeners: (() => void)[] = [];
  const beforeQuit: (() => unknown)[] = [];
  const willQuit: (() => unknown)[] = [];
  let prefersDark = false;
  let isQuitting = false;
  let notePaint = (_atMs: number) => {};
  const firstPaint = new Promise<number>((resolve) => (notePaint = resolve));

  const launch = (color: string) =>
    startBrowser(
      {
        program: options.browser,
        profile: join(dataFolder, 'profile'),
        isVisible,
        title: options.name,
        extraArguments: options.browserArguments ?? [],
      },
      color,
    );
  let browser = launch(readLastColor(colorFile));
  rmSync(parcelFolder, { recursive: true, force: true }); // what a killed program had no time to clear away
  const staying = setInterval(() => {}, 1_000_000); // the program goes on without a window, until it quits

  /** The browser ends with its last window, or is killed, and then has to start again. */
  async function runningBrowser(color: string): Promise<Browser> {
    const last = browser;
    const isUsable = await last.then(
      (running) => !running.isEnding(),
      () => false,
    );
    if (!isUsable && browser === last) {
      const ended = last.then((running) => running.ended).catch(() => {});
      browser = ended.then(() => launch(color));
    }
    return browser;
  }

  const shell: Shell = {
    pageFolder: options.pageFolder,
    parcelFolder,
    bridgeScript: readFile(options.bridgeScript, 'utf8'),
    openPage: async (color) => (await runningBrowser(color)).openPage(color),
    answer: options.answer,
    mayTouchDisk: options.mayTouchDisk,
    openLink(url, isEmbedded) {
      if (/^https?:/i.test(url)) options.openLink(url, isEmbedded);
    },
    takeState(state: PageState) {
      const hasChanged = state.prefersDark !== prefersDark;
      prefersDark = state.prefersDark;
      if (hasChanged) for (const listener of preferenceListeners) listener();
    },
    takePaint: notePaint,
    takeColor: (color) => void writeLastColor(colorFile, color).catch(() => {}),
    forget: (window) => void windows.delete(window),
    report,
  };

  /** For good. Resolves when no process of the browser is left. */
  async function closeWindows(): Promise<void> {
    clearInterval(staying);
    for (const window of windows) window.close();
    await browser.then((running) => running.close()).catch(() => {}); // it has not even started
  }

  /** What a hook answers may take a moment to finish, but it holds up neither the next hook nor the end for long. */
  async function quit(): Promise<void> {
    if (isQuitting) return;
    isQuitting = true;
    const ending = [...beforeQuit, ...willQuit].map(async (hook) => hook());
    for (const end of ending) end.catch((error) => report('An area failed to stop:', error));
    await Promise.race([Promise.allSettled([...ending, closeWindows()]), sleep(QUIT_TIMEOUT_MS)]);
    process.exit();
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void quit());

  return {
    isVisible,
    /** Answers at once; the window appears as soon as the browser has it. */
    createWindow(windowOptions: WindowOptions): DesktopWindow {
      const window = createDesktopWindow(windowOptions, shell);
      windows.add(window);
      window.show();
      return window;
    },
    windows: () => [...windows],
    /** When the first page had something to show, in milliseconds since 1970. */
    firstPaint,
    prefersDark: () => prefersDark,
    onPrefersDarkChanged: (listener: () => void) => void preferenceListeners.push(listener),
    /** No system lets a page's browser take keys from other programs. */
    registerShortcut: (_keys: string, _listener: () => void): boolean => false,
    onBeforeQuit: (hook: () => unknown) => void beforeQuit.push(hook),
    onWillQuit: (hook: () => unknown) => void willQuit.push(hook),
    closeWindows,
    quit,
  };
}

const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** The next start shows this colour before anybody can be asked for the theme. */
function readLastColor(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '#ffffff';
  }
}

async function writeLastColor(file: string, color: string): Promise<void> {
  await mkdir(join(file, '..'), { recursive: true });
  await writeFile(file, color);
}
