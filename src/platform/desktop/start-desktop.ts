import { readFileSync, rmSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { tryTo } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { PAGE_ORIGIN, type PageState } from '../../shared/wire';
import { appIdOf, type Browser, startBrowser } from './browser';
import { openFloatingPage } from './floating-page';
import { type DesktopEntry, writeDesktopEntry } from './system/desktop-entry';
import { folderForBrowser } from './system/find-browser';
import type { DesktopWindow, WindowOptions } from './types';
import { type Shell, createDesktopWindow } from './window';

export interface DesktopOptions {
  /** Window title until the page sets its own. */
  name: string;
  /** What desktops show for the program, and how they start it. */
  entry?: Pick<DesktopEntry, 'icon' | 'command' | 'quitArgument'>;
  /** The browser's program file. */
  browser: string;
  browserArguments?: string[];
  isInvisible?: boolean;
  /** Folder of the browser's profile, in which pages store their data. */
  dataFolder: string;
  /** Every window shows the "index.html" in it. */
  pageFolder: string;
  /** The file with the script that runs in every page before the page's own. */
  bridgeScript: string;
  /** Handles a request from a page; an error that it throws rejects the call there. */
  answer: (window: DesktopWindow, channel: string, args: unknown[]) => unknown;
  /** Whether messages of this channel may be written to a temporary file, which is faster. Never for secrets. */
  mayTouchDisk: (channel: string) => boolean;
  /** An http or https address that a page, or a web page embedded in one, wants to open in a new window. */
  openLink: (url: string, isEmbedded: boolean) => void;
  report: (text: string, error?: unknown) => void;
}

export type Desktop = ReturnType<typeof startDesktop>;

const QUIT_TIMEOUT_MS = 3_000;

/** Starts the browser at once, because its first window takes half a second; the first `createWindow` uses that one. */
export function startDesktop(options: DesktopOptions) {
  const { dataFolder, report } = options;
  const isVisible = () => !options.isInvisible && hasDisplay(process.env);
  const colorFile = join(dataFolder, 'frame-color');
  const browserFolder = folderForBrowser(options.browser, dataFolder);
  const transferFolder = join(browserFolder, 'parcels');
  const windows = new Set<DesktopWindow>();
  const preferenceListeners: (() => void)[] = [];
  const beforeQuit: (() => unknown)[] = [];
  const willQuit: (() => unknown)[] = [];
  let prefersDark = false;
  let isQuitting = false;
  let notePaint = (_atMs: number) => {};
  const firstPaint = new Promise<number>((resolve) => (notePaint = resolve));

  /** A relative link leads to the address of our own pages, where another browser would find nothing. */
  const openLink = (url: string, isEmbedded: boolean) => {
    if (/^(https?|mailto):/i.test(url) && !url.startsWith(`${PAGE_ORIGIN}/`))
      options.openLink(url, isEmbedded);
  };

  function launch(color: string): Promise<Browser> {
    if (options.entry && process.platform === 'linux' && isVisible()) {
      const entry = { id: appIdOf(options.name), name: options.name, ...options.entry };
      tryTo(() => writeDesktopEntry(entry)); // without it, only name and icon are missing
    }
    return startBrowser(
      {
        program: options.browser,
        profile: join(browserFolder, 'profile'),
        isVisible: isVisible(),
        title: options.name,
        extraArguments: options.browserArguments ?? [],
        openLink: (url) => openLink(url, false),
      },
      color,
    );
  }
  let browser = launch(readLastColor(colorFile));
  const started = browser.then(() => {});
  rmSync(transferFolder, { recursive: true, force: true }); // temporary files that a killed process left behind
  const keepAlive = setInterval(() => {}, 1_000_000); // Node would exit once no window is open

  /** Restarts the browser if it has exited, which it does after its last window has closed or when it is killed. */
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
    return isUsable ? last : browser;
  }

  async function tryFloating({ isFloating, width, height, place, title = options.name }: WindowOptions) {
    if (!isFloating || !isVisible() || !place) return undefined;
    const folder = join(browserFolder, 'floating');
    const page = { program: options.browser, folder, windowClass: options.name, title, width, height, place };
    return openFloatingPage(page).catch((error) => report('A floating window cannot be opened:', error));
  }

  const shell: Shell = {
    pageFolder: options.pageFolder,
    transferFolder,
    bridgeScript: readFile(options.bridgeScript, 'utf8'),
    openPage: async (color, window) =>
      (await tryFloating(window)) ?? (await runningBrowser(color)).openPage(color, window.title),
    answer: options.answer,
    mayTouchDisk: options.mayTouchDisk,
    openLink,
    onPageState(state: PageState) {
      const hasChanged = state.prefersDark !== prefersDark;
      prefersDark = state.prefersDark;
      if (hasChanged) for (const listener of preferenceListeners) listener();
    },
    onFirstPaint: notePaint,
    focusAnother: (than) => [...windows].find((window) => window !== than && window.isVisible())?.focus(),
    saveFrameColor: (color) => void writeLastColor(colorFile, color).catch(() => {}),
    removeWindow: (window) => void windows.delete(window),
    report: (text, error) => isQuitting || report(text, error),
  };

  /** Shows the windows on the screen that these environment variables name, e.g. after a new log-in. */
  function moveToScreen(screen: ScreenVariables): void {
    if (process.platform !== 'linux' || !hasDisplay(screen)) return;
    const isElsewhere = DISPLAYS.some((name) => (screen[name] ?? '') !== (process.env[name] ?? ''));
    for (const name of SCREEN_VARIABLES) {
      if (screen[name] === undefined) delete process.env[name];
      else process.env[name] = screen[name];
    }
    if (!isElsewhere || options.isInvisible) return;
    const open = [...windows].filter((window) => window.isVisible() || window.isMinimized());
    const last = browser;
    browser = last
      .then((running) => running.close())
      .catch(() => {}) // it never started, or lost its screen
      .then(() => launch(readLastColor(colorFile)));
    for (const window of open) {
      window.hide();
      window.show();
    }
  }

  /** Closes all windows for good. Resolves when the browser process has exited. */
  async function closeWindows(): Promise<void> {
    clearInterval(keepAlive);
    for (const window of windows) window.close();
    await browser.then((running) => running.close()).catch(() => {}); // the browser never started
  }

  /**
   * Runs the quit hooks in parallel, those of `onWillQuit` when the windows have closed. Exits when all have finished, or
   * after a timeout.
   */
  async function quit(): Promise<void> {
    if (isQuitting) return;
    isQuitting = true;
    const run = (hooks: (() => unknown)[]) =>
      Promise.all(
        hooks.map(async (hook) => {
          try {
            await hook();
          } catch (error) {
            report('An area failed to stop:', error);
          }
        }),
      );
    const closed = closeWindows().then(() => run(willQuit));
    await endsWithin(QUIT_TIMEOUT_MS, Promise.all([run(beforeQuit), closed]));
    await exit();
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void quit());

  return {
    /** Rejects with the browser's own reason when the very first window cannot be opened. */
    started,
    isVisible,
    moveToScreen,
    /** Returns at once; the window appears as soon as the browser has opened it. */
    createWindow(windowOptions: WindowOptions): DesktopWindow {
      const window = createDesktopWindow(windowOptions, shell);
      windows.add(window);
      window.show();
      return window;
    },
    windows: () => [...windows],
    /** Time of the first paint of a page, in milliseconds since 1970. */
    firstPaint,
    prefersDark: () => prefersDark,
    onPrefersDarkChanged: (listener: () => void) => void preferenceListeners.push(listener),
    /** Global shortcuts are not supported: the browser gets no keys while another program has the focus. */
    registerShortcut: (_keys: string, _listener: () => void): boolean => false,
    onBeforeQuit: (hook: () => unknown) => void beforeQuit.push(hook),
    onWillQuit: (hook: () => unknown) => void willQuit.push(hook),
    closeWindows,
    quit,
  };
}

/** `process.exit` waits for file requests that are still running, for ever when a network drive is lost. */
async function exit(): Promise<never> {
  const isReadingFiles = () => process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'));
  for (let attempt = 0; isReadingFiles() && attempt < 10; attempt++) await sleep(50);
  if (isReadingFiles()) process.kill(process.pid, 'SIGKILL');
  process.exit();
}

/** Environment variables by which programs find the screen and what belongs to it. */
const DISPLAYS = ['DISPLAY', 'WAYLAND_DISPLAY'] as const;
const SCREEN_VARIABLES = [
  ...DISPLAYS,
  'XDG_SESSION_TYPE', // by which the browser decides between the two
  'XAUTHORITY',
  'XDG_RUNTIME_DIR',
  'DBUS_SESSION_BUS_ADDRESS',
  'SWAYSOCK',
] as const;

export type ScreenVariables = Partial<Record<(typeof SCREEN_VARIABLES)[number], string>>;

export const ownScreen = (): ScreenVariables =>
  Object.fromEntries(
    SCREEN_VARIABLES.flatMap((name) => (process.env[name] ? [[name, process.env[name]]] : [])),
  );

export const hasDisplay = (screen: ScreenVariables): boolean =>
  process.platform !== 'linux' || DISPLAYS.some((name) => screen[name]);

/** Background colour of the last run: the first window opens with it, before the theme is known. */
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
