import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

import { PAGE_ORIGIN } from '../../shared/wire';
import { type DevtoolsPipe, type DevtoolsSession, openDevtoolsPipe } from './devtools-pipe';

export interface BrowserOptions {
  program: string;
  /** The browser's user data directory, where pages store their data. */
  profile: string;
  isVisible: boolean;
  /** Window title until the page sets its own. */
  title: string;
  extraArguments: string[];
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
}

export interface Browser {
  /** Windows of a title and a background keep their size from the last time. */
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

const START_ATTEMPTS = 50;
const START_AGAIN_AFTER_MS = 100;
const CLOSE_TIMEOUT_MS = 2_000;
const PAGE_HOST = new URL(PAGE_ORIGIN).hostname;

/** What every browser of the program is started with. */
export const COMMON_ARGUMENTS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-sync',
  // No background throttling: a minimised or covered page still processes its events.
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // Shorter garbage collection pauses: a pause grows with the size of V8's young generation, so it is kept small.
  '--js-flags=--max-semi-space-size=8',
  // An embedded page that keeps focusing its own field would otherwise take what a person types elsewhere.
  '--enable-features=BlockingFocusWithoutUserActivation',
  // Lets an iframe load a page from localhost, such as a site that somebody is working on.
  '--disable-features=LocalNetworkAccessForSubframeNavigations,Translate',
  // The page's own address is answered by us alone: a server on this machine could take its place in a frame. The
  // browser would run a page from a subdomain in the same process as ours.
  `--host-resolver-rules=MAP ${PAGE_HOST} ~NOTFOUND, MAP *.${PAGE_HOST} ~NOTFOUND`,
  // No system keychain: nothing in this profile is worth a password prompt.
  '--password-store=basic',
  '--use-mock-keychain',
  // The browser does not start as root with a sandbox; --test-type hides the warning bar about the missing one.
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
];
const ARGUMENTS = [...COMMON_ARGUMENTS, '--disable-extensions'];
const HEADLESS_ARGUMENTS = ['--headless', '--screen-info={1400x900}'];

/** Starts the browser together with its first window, which the first call of `openPage` returns. */
export async function startBrowser(options: BrowserOptions, background: string): Promise<Browser> {
  mkdirSync(options.profile, { recursive: true, mode: 0o700 });
  // A service worker that a foreign page once registered for the page's own address would answer in our place.
  rmSync(join(options.profile, 'Default/Service Worker'), { recursive: true, force: true });
  // Retry: a browser that is still exiting, e.g. after our process was killed, locks the profile for a moment longer.
  for (let attempt = 1; attempt <= START_ATTEMPTS; attempt++) {
    const browser = launch(options, background);
    if (await browser.hasStarted) return browser;
    await sleep(START_AGAIN_AFTER_MS);
  }
  throw new Error(`The browser does not start: ${options.program}`);
}

function launch(options: BrowserOptions, background: string) {
  const { program, profile, isVisible, title } = options;
  // Taskbars group windows by their window class.
  const common = [`--user-data-dir=${profile}`, `--class=${title}`, ...ARGUMENTS, ...options.extraArguments];
  const expected = new Map<string, (page: FreshPage) => void>();
  let pagesAsked = 0;
  /** Each new page gets a unique URL, by which it is recognised when the browser reports it. */
  const expectPage = (color: string, pageTitle = title) => {
    const look = `<title>${pageTitle}</title><body style="background:${encodeURIComponent(color)}">`;
    const url = `data:text/html,${look}#${++pagesAsked}`;
    return { url, page: new Promise<FreshPage>((resolve) => expected.set(url, resolve)) };
  };

  const first = expectPage(background);
  // --app opens a window without tabs only for a "data:" URL; "about:blank" opens a normal browser window.
  const appearance = [`--app=${first.url}`, ...(isVisible ? [] : HEADLESS_ARGUMENTS)];
  const child = spawn(program, ['--remote-debugging-pipe', ...appearance, ...common], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const ended = once(child, 'exit').catch(() => {}); // also resolves when the program cannot be started
  const pipe = openDevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const openPages = new Map<string, () => void>(); // by session id: reports that the page has closed
  let isEnding = false;
  void ended.then(() => (isEnding = true));

  pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }: Attached) => {
    const session = pipe.session(sessionId);
    const resolvePage = expected.get(url);
    expected.delete(url);
    // Closes windows that we did not open, such as a normal browser window from Control+N; DevTools may stay.
    if (!resolvePage && !url.startsWith('devtools:')) return pipe.tell('Target.closeTarget', { targetId });
    session.tell('Runtime.runIfWaitingForDebugger');
    if (!resolvePage) return;
    const closed = new Promise<void>((resolve) => openPages.set(sessionId, resolve));
    resolvePage({ pipe, targetId, session, gone: Promise.race([closed, ended]) });
  });
  pipe.on('Target.detachedFromTarget', ({ sessionId }: { sessionId: string }) => {
    const reportClosed = openPages.get(sessionId);
    openPages.delete(sessionId);
    if (reportClosed && openPages.size === 0) void close();
    reportClosed?.();
  });
  const attached = pipe.send('Target.setAutoAttach', {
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
  let unused: Promise<FreshPage> | undefined = first.page;

  async function close(): Promise<void> {
    isEnding = true;
    pipe.tell('Browser.close');
    const timer = setTimeout(() => child.kill('SIGKILL'), CLOSE_TIMEOUT_MS);
    await ended;
    clearTimeout(timer);
  }

  return {
    ended,
    hasStarted: attached.then(
      () => true,
      () => false,
    ),
    openPage(color: string, pageTitle?: string) {
      const { url, page } = unused ? { page: unused } : expectPage(color, pageTitle);
      unused = undefined;
      if (url && isVisible) {
        // Only a second process can open another window without tabs: it passes the URL to the running browser.
        const helper = spawn(program, [`--app=${url}`, ...common], { stdio: 'ignore' });
        helper.on('error', () => {});
        void ended.then(() => helper.kill()); // without a running browser it would become one itself
      } else if (url) {
        pipe.tell('Target.createTarget', { url, newWindow: true });
      }
      return rejectWhenEnded(page);
    },
    isEnding: () => isEnding,
    close,
  };
}
