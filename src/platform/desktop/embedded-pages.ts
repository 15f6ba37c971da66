import { setTimeout as sleep } from 'node:timers/promises';

import { EMBEDDED_PAGE_EVENT, type EmbeddedPageEvent } from '../../shared/embedded-page';
import { createTaskQueue } from '../../shared/task-queue';
import type { FreshPage } from './browser';
import type { DevtoolsSession } from './devtools-pipe';
import type { PausedRequest } from './page-files';
import { type Input, watchInput } from './watch-input';

interface Header {
  name: string;
  value: string;
}

export interface PausedDocument extends PausedRequest {
  frameId: string;
  responseStatusCode?: number;
  responseHeaders?: Header[];
  /** Set when the load failed, e.g. "NameNotResolved". */
  responseErrorReason?: string;
}

interface AttachedFrame {
  sessionId: string;
  targetInfo: { targetId: string; type: string };
}

interface NavigatedFrame {
  id: string;
  url: string;
  /** The address that the browser's error page stands for. */
  unreachableUrl?: string;
}

/** Request pattern that pauses the response of every document before the browser checks its headers. */
export const DOCUMENTS = { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' };

/** Size limit for a page whose headers are changed: all of it passes through the pipe on which the window waits. */
const MAX_PAGE_BYTES = 5_000_000;

const DISPATCH = `function (name, detail) { this.dispatchEvent(new CustomEvent(name, { detail })) }`;

/**
 * Runs beside the script of `watchInput`, whose binding it calls. Reports the links that lead out of the window: mail
 * links, for which the browser would put an error page in the place of this one, and those that a person wants to have
 * in a new tab, which this browser does not have.
 */
const REPORT_LINKS = `for (const type of ['click', 'auxclick']) addEventListener(type, (event) => {
  const link = event.composedPath().find(({ protocol }) => /^(https?|mailto):$/.test(protocol));
  if (!link || !event.isTrusted || event.defaultPrevented || event.button > 1) return;
  const wantsTab = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
  if (!wantsTab && link.protocol !== 'mailto:') return;
  event.preventDefault();
  reportInput(link.href);
});
addEventListener('keydown', (event) => {
  if ((event.ctrlKey || event.metaKey) && event.key === 's') event.preventDefault(); // it would save the window as a page
});`;

/** So long after a click or a key the browser lets a page take the focus by itself (transient user activation). */
const ACTIVATION_MS = 5_000;

/**
 * Lets `iframe` elements show web pages, including those that forbid framing with X-Frame-Options, and dispatches their
 * navigation events on the elements. An embedded page runs in its own process and has no access to the bridge.
 */
export function embedPages(
  { pipe, session: page, targetId }: Pick<FreshPage, 'pipe' | 'session' | 'targetId'>,
  openLink: (url: string, isEmbedded: boolean) => void,
): (document: PausedDocument) => void {
  const embedded = new Set<string>();
  const networkErrors = new Map<string, string>();
  /** By frame, the id of the last request that got its response. */
  const answered = new Map<string, string>();
  const enqueue = createTaskQueue();

  const dispatch = async (frameId: string, detail: EmbeddedPageEvent) => {
    const { backendNodeId } = await page.send<{ backendNodeId: number }>('DOM.getFrameOwner', { frameId });
    const node = await page.send<{ object: { objectId: string } }>('DOM.resolveNode', { backendNodeId });
    const { objectId } = node.object;
    const values = [{ value: EMBEDDED_PAGE_EVENT }, { value: detail }];
    await page.send('Runtime.callFunctionOn', { objectId, functionDeclaration: DISPATCH, arguments: values });
    page.tell('Runtime.releaseObject', { objectId });
  };
  const queueEvent = (frameId: string, detail: EmbeddedPageEvent) => {
    if (!embedded.has(frameId)) return;
    enqueue(() => dispatch(frameId, detail)).catch(() => {}); // the element was removed meanwhile
  };

  /** The frame, or the page around them, that was clicked last; undefined after a Tab key, which may lead anywhere. */
  let clicked: DevtoolsSession | undefined;
  /** Stops the scripts of an embedded page until the browser refuses it the focus: it would take it again at once. */
  const takeFocusBack = async (frame: DevtoolsSession, frameId: string) => {
    const stopScripts = (value: boolean) => frame.send('Emulation.setScriptExecutionDisabled', { value });
    await stopScripts(true);
    queueEvent(frameId, { type: 'focus-taken' });
    await sleep(ACTIVATION_MS);
    await stopScripts(false);
  };

  const reportNavigation = (session: DevtoolsSession) => {
    session.on('Page.frameStartedLoading', ({ frameId }: { frameId: string }) =>
      queueEvent(frameId, { type: 'load-started' }),
    );
    session.on('Page.frameStoppedLoading', ({ frameId }: { frameId: string }) =>
      queueEvent(frameId, { type: 'load-stopped' }),
    );
    session.on('Page.frameNavigated', ({ frame }: { frame: NavigatedFrame }) => {
      const url = frame.unreachableUrl ?? frame.url;
      if (/^https?:/.test(url)) queueEvent(frame.id, { type: 'navigated', url });
      // The browser shows its own error page, also for what it refuses itself: PDF files, mail links.
      const description = networkErrors.get(frame.id) ?? '';
      networkErrors.delete(frame.id);
      if (frame.unreachableUrl) queueEvent(frame.id, { type: 'load-failed', description });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }: { frameId: string; url: string }) =>
      queueEvent(frameId, { type: 'navigated', url }),
    );
  };

  const continueDocument = async (session: DevtoolsSession, paused: PausedDocument) => {
    const { requestId, frameId, responseStatusCode, responseHeaders = [], responseErrorReason } = paused;
    const isRedirect =
      responseStatusCode !== undefined && responseStatusCode >= 300 && responseStatusCode < 400;
    if (responseStatusCode !== undefined && !isRedirect) answered.set(frameId, requestId);
    // Race condition: what the browser refuses after the response, such as a PDF file, it reports at times as failed, too.
    const isRefused = answered.get(frameId) === requestId;
    if (responseErrorReason && responseErrorReason !== 'Aborted' && !isRefused) {
      networkErrors.set(frameId, describeFailure(responseErrorReason));
    }
    const allowed = responseHeaders.flatMap(withoutFrameRules);
    const changed = allowed.some((header, index) => header !== responseHeaders[index]);
    const isPage = responseStatusCode !== undefined && !isRedirect && !isDownload(responseHeaders);
    if (!isPage || !embedded.has(frameId) || (!changed && allowed.length === responseHeaders.length)) {
      return session.tell('Fetch.continueRequest', { requestId });
    }
    // Changing the headers of the paused response would come too late for the browser's check, so it gets a new one.
    const body = await readBody(session, requestId, MAX_PAGE_BYTES);
    // The browser shows its own page for what is too large, and for an error without a page.
    if (!body || (body.length === 0 && responseStatusCode >= 400)) {
      return session.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByResponse' });
    }
    session.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: allowed,
      body: body.toString('base64'),
    });
  };

  const documentHandler = (session: DevtoolsSession) => (paused: PausedDocument) =>
    void continueDocument(session, paused).catch(() => {}); // the frame has navigated away meanwhile

  reportNavigation(page);
  page.on('Page.frameAttached', ({ frameId, parentFrameId }: Record<'frameId' | 'parentFrameId', string>) => {
    if (parentFrameId === targetId) embedded.add(frameId);
  });
  page.on('Page.frameDetached', ({ frameId, reason }: Record<'frameId' | 'reason', string>) => {
    if (reason !== 'remove') return; // it only moves to another process
    embedded.delete(frameId);
    answered.delete(frameId);
  });
  watchInput(page, ['pointerdown', 'Tab'], (input) => (clicked = input === 'Tab' ? undefined : page));
  page.on('Target.attachedToTarget', ({ sessionId, targetInfo }: AttachedFrame) => {
    const frame = pipe.session(sessionId);
    if (targetInfo.type === 'worker') return frame.tell('Runtime.runIfWaitingForDebugger');
    reportNavigation(frame);
    let lastInputAt = -Infinity;
    let isStopped = false;
    // The browser would let a page open any number of windows in the seconds after a click.
    let mayOpenWindow = false;
    const handleInput = (input: Input) => {
      if (input.includes(':')) return openLink(input, false);
      const wasActive = performance.now() - lastInputAt < ACTIVATION_MS;
      if (input !== 'focus') lastInputAt = performance.now();
      const isFocusTaken = input !== 'pointerdown' && wasActive && clicked !== undefined && clicked !== frame;
      if (isFocusTaken && !isStopped) {
        isStopped = true;
        takeFocusBack(frame, targetInfo.targetId)
          .catch(() => {}) // the frame was removed meanwhile
          .finally(() => (isStopped = false));
      }
      if (isFocusTaken || input === 'focus') return;
      clicked = frame;
      mayOpenWindow = true;
    };
    watchInput(frame, ['pointerdown', 'keydown', 'Tab', 'focus'], handleInput, REPORT_LINKS);
    frame.on('Page.windowOpen', ({ url }: { url: string }) => {
      if (mayOpenWindow) openLink(url, true);
      mayOpenWindow = false;
    });
    frame.on('Fetch.requestPaused', documentHandler(frame));
    frame.tell('Page.enable');
    frame.tell('Runtime.enable');
    frame.tell('Fetch.enable', { patterns: [DOCUMENTS] });
    frame.tell('Runtime.runIfWaitingForDebugger');
  });
  page.tell('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true, // so that no event of the frame is missed
    flatten: true,
    filter: [{ type: 'iframe' }, { type: 'worker' }], // the page's own workers wait as well, whether listed or not
  });
  return documentHandler(page);
}

/** What no frame shows, such as PDF files and archives. The browser decides what becomes of it. */
function isDownload(headers: Header[]): boolean {
  const valueOf = (wanted: string) =>
    headers.find(({ name }) => name.toLowerCase() === wanted)?.value.trim() ?? '';
  if (/^attachment\b/i.test(valueOf('content-disposition'))) return true;
  return /^application\/(?!(.+\+)?(xml|json)\b)/i.test(valueOf('content-type'));
}

/** Reads the body of a paused response. Undefined when it is longer than the limit. */
async function readBody(
  session: DevtoolsSession,
  requestId: string,
  maxBytes: number,
): Promise<Buffer | undefined> {
  const { stream: handle } = await session.send<{ stream: string }>('Fetch.takeResponseBodyAsStream', {
    requestId,
  });
  const pieces: Buffer[] = [];
  type Piece = { data: string; base64Encoded?: boolean; eof: boolean };
  try {
    for (let size = 0, isWhole = false; !isWhole;) {
      const { data, base64Encoded, eof } = await session.send<Piece>('IO.read', { handle, size: 256_000 });
      const piece = Buffer.from(data, base64Encoded ? 'base64' : 'utf8');
      pieces.push(piece);
      size += piece.length;
      if (size > maxBytes) return undefined;
      isWhole = eof;
    }
    return Buffer.concat(pieces);
  } finally {
    session.tell('IO.close', { handle });
  }
}

/** Removes the rules that forbid framing (X-Frame-Options, frame-ancestors) and keeps those that protect the page. */
function withoutFrameRules(header: Header): Header[] {
  const name = header.name.toLowerCase();
  if (name === 'x-frame-options') return [];
  if (name !== 'content-security-policy' || !/frame-ancestors/i.test(header.value)) return [header];
  const rules = header.value.split(';').filter((rule) => !/^\s*frame-ancestors\b/i.test(rule));
  return [{ ...header, value: rules.join(';') }];
}

/** "NameNotResolved" in the words of the browser's own error page: "ERR_NAME_NOT_RESOLVED". */
const describeFailure = (reason: string) => `ERR_${reason.replace(/\B[A-Z]/g, '_$&').toUpperCase()}`;
