import { type FromPage, PAGE_GLOBALS, PAGE_ORIGIN, type PageStart, unpack } from '../../shared/wire';
import type { FreshPage } from './browser';
import { DOCUMENTS, type PausedDocument, embedPages } from './embedded-pages';
import { answerFromFiles } from './page-files';
import { type PageLink, type TransferOptions, linkToPage } from './page-link';

export interface PageOptions extends TransferOptions {
  /** The page is the "index.html" of this folder. */
  folder: string;
  query: string;
  bridgeScript: string;
  start: PageStart;
  onMessage: (message: FromPage, link: PageLink) => void;
  /** An address that the page, or a web page embedded in it, wants to open in a window of its own. */
  openLink: (url: string, isEmbedded: boolean) => void;
  onCrash: () => void;
  /** An uncaught exception in a script of the page. */
  onError: (description: string) => void;
}

interface ExecutionContext {
  id: number;
  origin: string;
  auxData: { frameId: string; isDefault: boolean };
}

interface ThrownException {
  exceptionDetails: { text: string; exception?: { description?: string } };
}

/** Loads our page into a new window. Only calls from this page are accepted, not those from frames in it. */
export function loadPage(
  { pipe, targetId, session, gone, setPointerAreas }: FreshPage,
  options: PageOptions,
) {
  let contextId: number | undefined;
  let link: PageLink | undefined;

  session.on('Runtime.executionContextCreated', ({ context }: { context: ExecutionContext }) => {
    const { frameId, isDefault } = context.auxData;
    if (frameId !== targetId || !isDefault) return; // a frame in the page
    contextId = context.origin === PAGE_ORIGIN ? context.id : undefined;
    link = undefined;
  });
  session.on('Runtime.bindingCalled', (call: { executionContextId: number; payload: string }) => {
    if (call.executionContextId !== contextId) return;
    link ??= linkToPage(session, contextId, options);
    options.onMessage(unpack(call.payload), link);
  });

  const continueDocument = embedPages({ pipe, targetId, session }, options.openLink);
  session.on('Fetch.requestPaused', (paused: PausedDocument) => {
    if (!paused.request.url.startsWith(`${PAGE_ORIGIN}/`)) return continueDocument(paused);
    // Race condition: the page starts as soon as it has its document, so the bridge script must be registered before.
    void prepared.then(() => answerFromFiles(session, options.folder, paused));
  });
  session.on('Page.windowOpen', ({ url }: { url: string }) => options.openLink(url, false));
  session.on('Inspector.targetCrashed', options.onCrash);
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }: ThrownException) =>
    options.onError(exception?.description ?? text),
  );

  const url = `${PAGE_ORIGIN}/${options.query && `?${options.query}`}`;
  const load = () => session.tell('Page.navigate', { url });
  const source = `${PAGE_GLOBALS.start} = ${JSON.stringify(options.start)};\n${options.bridgeScript}`;
  session.tell('Page.enable');
  session.tell('Runtime.enable');
  session.tell('Runtime.addBinding', { name: PAGE_GLOBALS.call });
  const prepared = session.send('Page.addScriptToEvaluateOnNewDocument', { source }).catch(() => {});
  session.tell('Fetch.enable', { patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, DOCUMENTS] });
  load();

  return {
    gone,
    load,
    setPointerAreas,
    bringToFront: () => session.tell('Page.bringToFront'),
    close: () => pipe.tell('Target.closeTarget', { targetId }),
    async setBounds(...steps: object[]): Promise<void> {
      const { windowId } = await pipe.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
      for (const bounds of steps) pipe.tell('Browser.setWindowBounds', { windowId, bounds });
    },
  };
}
