import type { ChildProcess } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';

import { endsWithin } from '../../shared/wait-at-most';
import { PAGE_ORIGIN, type PointerArea } from '../../shared/wire';
import { setPreferences } from './browser-preferences';
import { type BrowserProcess, handToRunningBrowser, startBrowserProcess } from './browser-process';
import type { DevtoolsPipe, DevtoolsSession } from './devtools-pipe';

export interface BrowserOptions {
  program: string;
  /** The browser's user data directory, where pages store their data. */
  profile: string;
  isVisible: boolean;
  /** Window title until the page sets its own. */
  title: string;
  extraArguments: string[];
  /** An address that a person wants to open in a new tab or window. */
  openLink: (url: string) => void;
}

/** A new window that has no page yet and shows only its background colour. */
export interface FreshPage {
  pipe: DevtoolsPipe;
  targetId: string;
  session: DevtoolsSession;
  /** Resolves when the window is closed or the browser ends. */
  gone: Promise<unknown>;
  /** The window has no frame and is above all others. */
  isFloating?: boolean;
  setPointerAreas?: (areas: PointerArea[]) => void;
}

export interface Browser {
  /** Windows of a title keep their size from the last time. */
  openPage(background: string, title?: string): Promise<FreshPage>;
  /** The browser exits after its last window has closed; while it does, it cannot open a new one. */
  isEnding(): boolean;
  close(): Promise<void>;
  /** Resolves when the browser process has exited, for whatever reason. */
  ended: Promise<unknown>;
}

interface Attached {
  sessionId: string;
  targetInfo: { targetId: string; url: string };
}

const CLOSE_TIMEOUT_MS = 2_000;
const PAGE_HOST = new URL(PAGE_ORIGIN).hostname;

/** What a browser is started with that shows windows of the program. */
export const WINDOW_ARGUMENTS = [
  '--hide-crash-restore-bubble',
  '--disable-component-extensions-with-background-pages',
  // No background throttling: a minimised or covered page still processes its events.
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // Shorter garbage collection pauses: a pause grows with the size of V8's young generation, so it is kept small.
  '--js-flags=--max-semi-space-size=8',
  // An embedded page that keeps focusing its own field would otherwise take what a person types elsewhere.
  '--enable-features=BlockingFocusWithoutUserActivation',
  // Date fields in the format of their `lang`, not of the browser's language.
  '--enable-blink-features=LangAttributeAwareFormControlUI',
  // The page's own address is answered by us alone: a server on this machine could take its place in a frame. The
  // browser would run a page from a subdomain in the same process as ours.
  `--host-resolver-rules=MAP ${PAGE_HOST} ~NOTFOUND, MAP *.${PAGE_HOST} ~NOTFOUND`,
];
const HEADLESS_ARGUMENTS = ['--headless', '--screen-info={1400x900}'];

/** Starts the browser together with its first window, which the first call of `openPage` returns. */
export async function startBrowser(options: BrowserOptions, background: string): Promise<Browser> {
  const { program, profile, isVisible, title, extraArguments } = options;
  // A service worker that a foreign page once registered for the page's own address would answer in our place.
  rmSync(join(profile, 'Default/Service Worker'), { recursive: true, force: true });
  setPreferences(profile, PAGE_ORIGIN);
  const first = blankPage(title, background);
  const args = [
    `--class=${title}`, // taskbars group windows by their window class
    // Debian's Chromium without its package of translations takes everybody for a reader of English.
    // `DateTimeFormat` would tell the same, but holds up the start by 13 ms.
    `--accept-lang=${new Intl.PluralRules().resolvedOptions().locale}`,
    '--disable-extensions',
    ...WINDOW_ARGUMENTS,
    ...extraArguments,
  ];
  /** Only a second process can open another window without tabs: it passes the URL to the running browser. */
  const openWindow = (url: string) =>
    handToRunningBrowser({ program, profile, args: [`--app=${url}`, ...args] });
  return startBrowserProcess(
    { program, profile, args: [`--app=${first}`, ...(isVisible ? [] : HEADLESS_ARGUMENTS), ...args] },
    (process) => followBrowser(process, first, options, isVisible ? openWindow : undefined),
  );
}

let pagesMade = 0;

/** The title bar shows the URL's path until the page has its title: blanks at both ends push it out of sight. */
const OUT_OF_SIGHT = ' '.repeat(500);

/**
 * Each new page gets a unique URL, by which it is recognised when the browser reports it. --app opens a window without
 * tabs only for a "data:" URL; "about:blank" opens a normal browser window.
 */
function blankPage(title: string, background: string): string {
  const blanks = process.env.WAYLAND_DISPLAY ? '' : OUT_OF_SIGHT; // they would all stand in the app id
  const html = `<title>${title}</title><body style="font-size:0;background:${background}">`;
  return `data:${blanks}text/html,${title}${blanks}?${encodeURIComponent(html)}#${++pagesMade}`;
}

/** The app id of a window under Wayland, which the browser makes out of the path of its first URL. */
export const appIdOf = (title: string): string => `chrome-_text_html,${title.replaceAll(' ', '_')}-Default`;

/** Resolves when the browser has answered; rejects when it ends before. */
async function followBrowser(
  { child, pipe, ended }: BrowserProcess,
  firstUrl: string,
  { title, openLink }: BrowserOptions,
  openWindow?: (url: string) => ChildProcess,
): Promise<Browser> {
  const expected = new Map<string, (page: FreshPage) => void>();
  const expectPage = (url: string) => new Promise<FreshPage>((resolve) => expected.set(url, resolve));
  let unused: Promise<FreshPage> | undefined = expectPage(firstUrl);
  const openPages = new Map<string, { closed: Promise<void>; reportClosed: () => void }>(); // by session id
  let isEnding = false;
  void ended.then(() => (isEnding = true));

  pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }: Attached) => {
    const session = pipe.session(sessionId);
    const resolvePage = expected.get(url);
    expected.delete(url);
    // Closes windows that we did not open, such as a normal browser window from Control+N; DevTools may stay.
    if (!resolvePage && !url.startsWith('devtools:')) {
      if (/^https?:/.test(url)) openLink(url); // from the browser's menu on a link: "Open link in new tab"
      return pipe.tell('Target.closeTarget', { targetId });
    }
    session.tell('Runtime.runIfWaitingForDebugger');
    if (!resolvePage) return;
    let reportClosed = () => {};
    const closed = new Promise<void>((resolve) => (reportClosed = resolve));
    openPages.set(sessionId, { closed, reportClosed });
    resolvePage({ pipe, targetId, session, gone: Promise.race([closed, ended]) });
  });
  pipe.on('Target.detachedFromTarget', ({ sessionId }: { sessionId: string }) => {
    const page = openPages.get(sessionId);
    openPages.delete(sessionId);
    if (page && openPages.size === 0) void close();
    page?.reportClosed();
  });
  await pipe.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true, // so that unwanted windows are closed before they show anything
    flatten: true,
    filter: [{ type: 'page' }],
  });

  const rejectWhenEnded = (page: Promise<FreshPage>) =>
    Promise.race([
      page,
      ended.then(() => {
        throw new Error('The browser has ended');
      }),
    ]);

  /** Waits for the pages that are being closed: the browser would end without what they store at their end. */
  async function close(): Promise<void> {
    isEnding = true;
    const timer = setTimeout(() => child.kill('SIGKILL'), CLOSE_TIMEOUT_MS);
    await endsWithin(
      CLOSE_TIMEOUT_MS / 2,
      Promise.all(Array.from(openPages.values(), ({ closed }) => closed)),
    );
    pipe.tell('Browser.close');
    await ended;
    clearTimeout(timer);
  }

  return {
    ended,
    openPage(color: string, pageTitle = title) {
      const first = unused;
      unused = undefined;
      if (first) return rejectWhenEnded(first);
      const url = blankPage(pageTitle, color);
      const page = expectPage(url);
      const helper = openWindow?.(url);
      // Without a running browser the helper would become one itself.
      if (helper) void ended.then(() => helper.kill());
      else pipe.tell('Target.createTarget', { url, newWindow: true });
      return rejectWhenEnded(page);
    },
    isEnding: () => isEnding,
    close,
  };
}
