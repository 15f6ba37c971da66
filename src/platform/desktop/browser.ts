import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

import { type DevtoolsPipe, type DevtoolsSession, openDevtoolsPipe } from './devtools-pipe';

export interface BrowserOptions {
  program: string;
  /** The folder where the browser keeps what its pages store. */
  profile: string;
  isVisible: boolean;
  /** The name in a window's title until its page says another. */
  title: string;
  extraArguments: string[];
}

/** A window that shows nothing but its background yet. */
export interface FreshPage {
  pipe: DevtoolsPipe;
  targetId: string;
  session: DevtoolsSession;
  /** Resolves when the window is closed or the browser ends. */
  gone: Promise<unknown>;
}

export interface Browser {
  openPage(background: string): Promise<FreshPage>;
  /** With its last window the browser ends, and opens no new one while it does. */
  isEnding(): boolean;
  close(): Promise<void>;
  /** Resolves when the process is gone, whoever ended it. */
  ended: Promise<unknown>;
}

interface Attached {
  sessionId: string;
  targetInfo: { targetId: string; url: string };
}

const START_ATTEMPTS = 50;
const START_AGAIN_AFTER_MS = 100;
const CLOSE_TIMEOUT_MS = 2_000;

const ARGUMENTS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  // A page that is minimised or covered still takes in what it is told.
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // Clearing away young objects holds up a page for as long as there are many: half the room, half the pause.
  '--js-flags=--max-semi-space-size=8',
  // A frame may show a page from this computer, such as a site that somebody is working on.
  '--disable-features=LocalNetworkAccessForSubframeNavigations,Translate',
  // Nothing in this profile is worth a question for the password of a key ring.
  '--password-store=basic',
  '--use-mock-keychain',
  // Root gets no sandbox, and no bar in the window that says so.
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
];
const WHEN_INVISIBLE = ['--headless', '--screen-info={1400x900}'];

/** Starts the browser with its first window, which the first `openPage` answers. */
export async function startBrowser(options: BrowserOptions, background: string): Promise<Browser> {
  mkdirSync(options.profile, { recursive: true, mode: 0o700 });
  // A browser that is just ending, after a killed process of ours for example, holds the profile for a moment longer.
  for (let attempt = 1; attempt <= START_ATTEMPTS; attempt++) {
    const browser = launch(options, background);
    if (await browser.hasStarted) return browser;
    await sleep(START_AGAIN_AFTER_MS);
  }
  throw new Error(`The browser does not start: ${options.program}`);
}

function launch(options: BrowserOptions, background: string) {
  const { program, profile, isVisible, title } = options;
  // The class is what panels group windows by.
  const common = [`--user-data-dir=${profile}`, `--class=${title}`, ...ARGUMENTS, ...options.extraArguments];
  const expected = new Map<string, (page: FreshPage) => void>();
  let pagesAsked = 0;
  /** Each fresh page has an address of its own, by which it is known when it appears. */
  const expectPage = (color: string) => {
    const look = `<title>${title}</title><body style="background:${encodeURIComponent(color)}">`;
    const url = `data:text/html,${look}#${++pagesAsked}`;
    return { url, page: new Promise<FreshPage>((resolve) => expected.set(url, resolve)) };
  };

  const first = expectPage(background);
  // Only a "data:" address opens a window without tabs; with "about:blank" it is a browser's.
  const appearance = [`--app=${first.url}`, ...(isVisible ? [] : WHEN_INVISIBLE)];
  const child = spawn(program, ['--remote-debugging-pipe', ...appearance, ...common], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const ended = once(child, 'exit').catch(() => {}); // a program that cannot be run has ended too
  const pipe = openDevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const open = new Map<string, () => void>(); // what to do when the page of this session has gone
  let isEnding = false;
  void ended.then(() => (isEnding = true));

  pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }: Attached) => {
    const session = pipe.session(sessionId);
    const take = expected.get(url);
    expected.delete(url);
    // Control+N and its like open windows of a plain browser; only the tools for developers may stay.
    if (!take && !url.startsWith('devtools:')) return pipe.tell('Target.closeTarget', { targetId });
    session.tell('Runtime.runIfWaitingForDebugger');
    if (!take) return;
    const closed = new Promise<void>((resolve) => open.set(sessionId, resolve));
    take({ pipe, targetId, session, gone: Promise.race([closed, ended]) });
  });
  pipe.on('Target.detachedFromTarget', ({ sessionId }: { sessionId: string }) => {
    const wasOurs = open.get(sessionId);
    open.delete(sessionId);
    if (wasOurs && open.size === 0) void close();
    wasOurs?.();
  });
  const attached = pipe.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true, // what has to go is closed before it shows anything
    flatten: true,
    filter: [{ type: 'page' }],
  });

  const unlessEnded = (page: Promise<FreshPage>) =>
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
    openPage(color: string) {
      const { url, page } = unused ? { page: unused } : expectPage(color);
      unused = undefined;
      if (url && isVisible) {
        // A second process that joins the first is the only way to another window without tabs.
        const helper = spawn(program, [`--app=${url}`, ...common], { stdio: 'ignore' });
        helper.on('error', () => {});
        void ended.then(() => helper.kill()); // with nobody to join it would become a browser of its own
      } else if (url) {
        pipe.tell('Target.createTarget', { url, newWindow: true });
      }
      return unlessEnded(page);
    },
    isEnding: () => isEnding,
    close,
  };
}
