import { isDeepStrictEqual } from 'node:util';

import { NEVER, startStopwatch } from '../../shared/stopwatch';
import type { FromPage, PageStart, PageState, ToPage, WorkArea } from '../../shared/wire';
import type { FreshPage } from './browser';
import { loadPage } from './page';
import type { PageLink, TransferOptions } from './page-link';
import type { DesktopWindow, WindowOptions } from './types';

/** What the windows of the program share. */
export interface Shell extends TransferOptions {
  pageFolder: string;
  bridgeScript: Promise<string>;
  openPage: (background: string, window: WindowOptions) => Promise<FreshPage>;
  answer: (window: DesktopWindow, channel: string, args: unknown[]) => unknown;
  openLink: (url: string, isEmbedded: boolean) => void;
  onPageState: (state: PageState) => void;
  onFirstPaint: (atMs: number) => void;
  focusAnother: (than: DesktopWindow) => void;
  saveFrameColor: (frameColor: string) => void;
  removeWindow: (window: DesktopWindow) => void;
  report: (text: string, error: unknown) => void;
}

type Page = ReturnType<typeof loadPage>;

const ignore = () => {}; // the page was closed meanwhile
const SECOND_CRASH_MS = 10_000;
let windowsMade = 0;

export function createDesktopWindow(options: WindowOptions, shell: Shell): DesktopWindow {
  const start: PageStart = {
    marks: options.marks ?? [],
    look: { zoom: options.zoom ?? 1, frameColor: options.frameColor ?? '#ffffff' },
    shortcutKeys: [],
    shortcutModifier: process.platform === 'darwin' ? 'metaKey' : 'ctrlKey',
  };
  const closedListeners: (() => void)[] = [];
  const shortcutListeners = new Map<string, (key: string) => void>();
  let opening: Promise<Page> | undefined; // empty while the window is hidden
  let link: PageLink | undefined; // to the page, once it runs
  let queuedEvents: ToPage[] = [];
  let isPlaced = false;
  let isFloating = false;
  let isMinimized = false;
  let isDestroyed = false;
  let sinceCrash = NEVER;

  async function open(): Promise<Page> {
    const fresh = await shell.openPage(start.look.frameColor, options);
    isFloating = fresh.isFloating ?? false;
    const page = loadPage(fresh, {
      folder: shell.pageFolder,
      transferFolder: shell.transferFolder,
      mayTouchDisk: shell.mayTouchDisk,
      query: [options.query, isFloating && 'floating'].filter(Boolean).join('&'),
      bridgeScript: await shell.bridgeScript,
      start,
      onMessage: handleMessage,
      openLink: shell.openLink,
      onCrash: () => recover(page),
      onError: (description) => shell.report('A page failed:', description),
    });
    const { width, height, isMaximized } = options;
    isPlaced = isFloating || !options.place;
    if (isPlaced && !isFloating) {
      page.setBounds({ width, height }, ...(isMaximized ? [{ windowState: 'maximized' }] : [])).catch(ignore);
    }
    return page;
  }

  /** Positions the window once its page has reported the size of the screen, which only a page knows. */
  function place(workArea: WorkArea): void {
    if (isPlaced || !options.place) return;
    isPlaced = true;
    const { width, height } = options;
    const { x: left, y: top } = options.place(workArea);
    onPage(async (page) => {
      await page.setBounds({ left, top, width, height }); // the size alone, sent before, would be lost
      if (options.isFloating) shell.focusAnother(window); // the plain window in its place has taken the keyboard
    });
  }

  /** Runs once the page has opened; does nothing while the window is hidden. */
  function onPage(act: (page: Page) => unknown): void {
    opening?.then(act).catch(ignore);
  }

  function leavePage(): void {
    opening = undefined;
    link = undefined;
    isMinimized = false;
  }

  /** Reloads a crashed page, but closes the window after a second crash soon after, which would repeat forever. */
  function recover(page: Page): void {
    link = undefined;
    shell.report('The page of a window crashed', undefined);
    const isSecond = sinceCrash() < SECOND_CRASH_MS;
    sinceCrash = startStopwatch();
    if (isSecond) page.close();
    else page.load();
  }

  function handleMessage(message: FromPage, from: PageLink): void {
    if (link !== from) {
      link = from;
      link.send(['look', start.look]);
      for (const event of queuedEvents) link.send(event);
      queuedEvents = [];
    }
    switch (message[0]) {
      case 'request':
        return void answer(from, message[1], message[2], message[3]);
      case 'file path':
        return void from
          .findDroppedFile(message[1])
          .catch(() => '')
          .then((path) => from.send(['answer', message[1], path]));
      case 'state':
        isMinimized = message[1].isMinimized;
        place(message[1].workArea);
        // A floating window has a browser of its own, which may not find the desktop's theme.
        return isFloating ? undefined : shell.onPageState(message[1]);
      case 'shortcut':
        return shortcutListeners.get(message[1])?.(message[1]);
      case 'link':
        return shell.openLink(message[1], false);
      case 'painted':
        return shell.onFirstPaint(message[1]);
    }
  }

  async function answer(from: PageLink, id: number, channel: string, args: unknown[]): Promise<void> {
    try {
      from.send(['answer', id, await shell.answer(window, channel, args)], channel);
    } catch (error) {
      from.send(['failure', id, error]);
    }
  }

  /** Logs an event that cannot be serialised instead of throwing: the sender's own work must go on. */
  function trySending(channel: string, send: () => void): void {
    try {
      send();
    } catch (error) {
      shell.report(`An event cannot be sent (${channel}):`, error);
    }
  }

  const window: DesktopWindow = {
    id: ++windowsMade,
    send: (channel, ...payload) =>
      trySending(channel, () => link?.send(['event', channel, payload], channel)),
    sendGrowing: (channel, stream, payload, growth) =>
      trySending(channel, () => link?.sendGrowing(channel, stream, payload, growth)),
    sendWhenHeard(channel, ...payload) {
      const event: ToPage = ['kept event', channel, payload];
      if (link) trySending(channel, () => link?.send(event));
      // Only once: the window may stay closed for weeks.
      else queuedEvents = [...queuedEvents.filter((queued) => !isDeepStrictEqual(queued, event)), event];
    },
    show() {
      if (isDestroyed) return;
      // A floating window is in front already, and `bringToFront` would give it the keyboard.
      if (opening) return onPage((page) => (!isFloating || isMinimized) && page.bringToFront());
      const opened = open();
      opening = opened;
      opened
        .then((page) => page.gone)
        .catch((error) => shell.report('A window cannot be opened:', error))
        .finally(() => {
          if (opening !== opened) return; // hidden by us, and perhaps open again
          leavePage();
          for (const listener of closedListeners) listener();
        });
    },
    hide() {
      onPage((page) => page.close());
      leavePage();
    },
    focus: () => onPage((page) => page.bringToFront()),
    minimize: () => onPage((page) => page.setBounds({ windowState: 'minimized' })),
    maximize: () => onPage((page) => page.setBounds({ windowState: 'maximized' })),
    restore: () => onPage((page) => page.bringToFront()),
    isMinimized: () => isMinimized,
    isVisible: () => opening !== undefined && !isMinimized,
    close() {
      isDestroyed = true;
      window.hide();
      shell.removeWindow(window);
    },
    isDestroyed: () => isDestroyed,
    onClosed: (listener) => void closedListeners.push(listener),
    setZoom(zoom) {
      start.look = { ...start.look, zoom };
      link?.send(['look', start.look]);
    },
    onShortcut(keys, listener) {
      for (const key of keys) shortcutListeners.set(key, listener);
      start.shortcutKeys = [...shortcutListeners.keys()];
    },
    setFrameColor(frameColor) {
      start.look = { ...start.look, frameColor };
      shell.saveFrameColor(frameColor);
      link?.send(['look', start.look]);
    },
    setPointerAreas: (areas) => onPage((page) => page.setPointerAreas?.(areas)),
  };
  if (options.frameColor) shell.saveFrameColor(options.frameColor);
  return window;
}
