import { setTimeout as sleep } from 'node:timers/promises';

import { FAILURES, errorOf } from '../../../shared/failures';
import { createSlots } from '../../../shared/task-queue';
import { waitAtMost } from '../../../shared/wait-at-most';
import type { DevtoolsPipe, DevtoolsSession } from '../devtools-pipe';
import { startThrowawayBrowser } from './throwaway-browser';

export interface HiddenPageOptions {
  userAgent: string;
  /** Like "en,zh-CN", the preferred one first. */
  languages?: string;
  width: number;
  height: number;
  /** Timeout for starting the browser and loading the page. */
  timeoutMs: number;
  /** How long the page's scripts may work on it once it has loaded. */
  settleMs: number;
  /** Refuses an address by throwing. Asked for everything that the page, its frames and its redirects load. */
  guard?: (address: string) => void;
  signal?: AbortSignal;
}

const READ_TIMEOUT_MS = 5_000; // a script in an endless loop blocks reading the page
const LONGEST_HTML = 20_000_000; // characters
/** Less text on a page that was refused is the site's message, such as a question whether you are human. */
const SHORTEST_ARTICLE = 500; // characters

/** Each page has a browser of its own, which takes some 200 MB. */
const inSlot = createSlots(3);

/** Loads a web page in a headless browser, lets its scripts run and returns its HTML. Its cookies are not kept. */
export async function loadHiddenPage(url: string, options: HiddenPageOptions): Promise<string> {
  const { protocol } = new URL(url);
  if (!isWeb(protocol)) throw new Error(`Only http and https pages can be loaded, not ${protocol}`);
  return inSlot(() => loadInBrowser(url, options), options.signal);
}

async function loadInBrowser(url: string, options: HiddenPageOptions): Promise<string> {
  const { timeoutMs, settleMs, signal } = options;
  const browser = startThrowawayBrowser(options.userAgent, options.languages);
  try {
    const loading = load(browser.pipe, url, options);
    const session = await waitAtMost({ limitMs: timeoutMs, signal }, loading, 'Loading the page');
    await sleep(settleMs, undefined, { signal });
    return await waitAtMost({ limitMs: READ_TIMEOUT_MS, signal }, readHtml(session), 'Reading the page');
  } finally {
    await browser.remove();
  }
}

const isWeb = (protocol: string) => protocol === 'http:' || protocol === 'https:';

async function load(
  pipe: DevtoolsPipe,
  url: string,
  { width, height, guard }: HiddenPageOptions,
): Promise<DevtoolsSession> {
  if (guard) await watchRequests(pipe, guard);
  await pipe.send('Browser.setDownloadBehavior', { behavior: 'deny' });
  await pipe.send('Browser.grantPermissions', { permissions: [] }); // denies all permissions
  const { targetId } = await pipe.send<{ targetId: string }>('Target.createTarget', { url: 'about:blank' });
  const attachment = { targetId, flatten: true };
  const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', attachment);
  const page = pipe.session(sessionId);

  let hasArrived = false;
  const loaded = new Promise<void>((resolve, reject) => {
    page.on<{ frame: { parentId?: string } }>('Page.frameNavigated', ({ frame }) => {
      hasArrived ||= frame.parentId === undefined;
    });
    page.on('Page.loadEventFired', () => hasArrived && resolve());
    page.on('Inspector.targetCrashed', () => reject(new Error('The page crashed')));
  });
  page.on('Page.javascriptDialogOpening', () => page.tell('Page.handleJavaScriptDialog', { accept: false }));
  await page.send('Page.enable');
  await page.send('Emulation.setDeviceMetricsOverride', {
    width,
    height,
    deviceScaleFactor: 1,
    mobile: false,
  });
  await page.send('Page.addScriptToEvaluateOnNewDocument', {
    source: BLOCK_OTHER_PROTOCOLS,
    worldName: 'hidden-page',
  });

  const { errorText } = await page.send<{ errorText?: string }>('Page.navigate', { url });
  if (errorText) throw new Error(`The page could not be loaded: ${errorText}`);
  await loaded;
  return page;
}

async function watchRequests(pipe: DevtoolsPipe, guard: (address: string) => void): Promise<void> {
  pipe.on<{ requestId: string; request: { url: string } }>(
    'Fetch.requestPaused',
    ({ requestId, request }) => {
      try {
        if (isWeb(new URL(request.url).protocol)) guard(request.url);
        pipe.tell('Fetch.continueRequest', { requestId });
      } catch {
        pipe.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
      }
    },
  );
  await pipe.send('Fetch.enable');
}

/** Cancels navigation to other protocols. The browser blocks them anyway, but an error page would replace the page. */
const BLOCK_OTHER_PROTOCOLS = `navigation.addEventListener('navigate', (event) => {
  if (!/^(https?|about|blob|data):/.test(event.destination.url)) event.preventDefault();
});`;

/** Reads the HTML in an isolated world, where the page's scripts cannot have overridden properties like `outerHTML`. */
async function readHtml(page: DevtoolsSession): Promise<string> {
  const { frameTree } = await page.send<{ frameTree: { frame: { id: string } } }>('Page.getFrameTree');
  const world = { frameId: frameTree.frame.id };
  const { executionContextId } = await page.send<{ executionContextId: number }>(
    'Page.createIsolatedWorld',
    world,
  );
  const { result } = await page.send<{
    result: { value?: [protocol: string, length: number, html: string, status: number, textLength: number] };
  }>('Runtime.evaluate', {
    expression: `(() => {
        const base = document.createElement('base');
        base.href = location.href; // for the relative links: redirects may have led to another address
        if (!document.querySelector('base[href]')) document.head?.prepend(base);
        const html = document.documentElement?.outerHTML ?? '';
        const status = performance.getEntriesByType('navigation')[0]?.responseStatus ?? 0;
        const textLength = status >= 400 ? (document.body?.innerText ?? '').trim().length : 0;
        return [location.protocol, html.length, html.length > ${LONGEST_HTML} ? '' : html, status, textLength];
      })()`,
    contextId: executionContextId,
    returnByValue: true,
  });
  const [protocol = '', length = 0, html = '', status = 0, textLength = 0] = result.value ?? [];
  if (!isWeb(protocol)) throw new Error('The page led to an address that could not be loaded');
  if (length > LONGEST_HTML) throw new Error('The page is too large');
  refuseMissingPage(status);
  if (status >= 400 && textLength < SHORTEST_ARTICLE) {
    throw errorOf(FAILURES.siteRefuses, { status });
  }
  return html;
}

/** Throws for the status codes of error pages. Those of a refusal pass, because scripts may still fill such a page. */
export function refuseMissingPage(status: number): void {
  if (status === 404 || status === 410) throw errorOf(FAILURES.noPage, { status });
  if (status >= 500) throw errorOf(FAILURES.siteBroken, { status });
}
