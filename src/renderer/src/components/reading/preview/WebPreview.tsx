/*
 * Embeds a web page in an iframe, with its current URL below and a spinner or a failure message
 * above it. WebPreview keeps two URLs: the one that a frame is started with and the one that the
 * person has reached since. EmbeddedPage learns of loading, navigation and lost focus from custom
 * events on the iframe element, and passes each new URL up. A reload replaces the whole frame by
 * one that starts at the current URL.
 */
import { ExternalLink, Globe, TriangleAlert } from 'lucide-react';
import { useCallback, useState } from 'react';

import { describeFailure } from '../../../../../shared/describe-failure';
import { EMBEDDED_PAGE_EVENT, type EmbeddedPageEvent } from '../../../../../shared/embedded-page';
import { useLanguage } from '../../../lib/language';
import { openPage } from '../../../lib/open-outside';
import { Button } from '../../ui/Button';
import { Spinner } from '../../ui/EmptyState';

const TEXT = {
  en: {
    loading: 'Loading…',
    failed: 'This page could not be loaded',
    openInBrowser: 'Open in your browser',
  },
  zh: { loading: '加载中…', failed: '无法加载该网页', openInBrowser: '用系统浏览器打开' },
};

/** Without modal dialogs, which would block the whole window, downloads, and navigation of the window itself. */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-popups';

interface WebPreviewProps {
  /** The first URL of the tab. */
  url: string;
  /** Changes to reload the current page, wherever the person has navigated. */
  refreshSignal: number;
}

/** Embedded web page (iframe). It runs in a process of its own, without access to the app. */
export function WebPreview({ url, refreshSignal }: WebPreviewProps) {
  // Follows each navigation. The prop is read at mounting only, so another URL needs another key
  // from the parent.
  const [address, setAddress] = useState(url);
  // Kept apart from the address: if the src of the frame followed each navigation, the frame would
  // load again a page it already shows.
  const [visit, setVisit] = useState({ refreshSignal, start: url });
  // Set during rendering, so React renders again before it draws the frame. Started at /a and now
  // at /b, a signal going from 0 to 1 gives start /b and key 1, hence a new frame at /b.
  if (visit.refreshSignal !== refreshSignal) setVisit({ refreshSignal, start: address });
  return (
    <EmbeddedPage key={visit.refreshSignal} start={visit.start} address={address} onNavigate={setAddress} />
  );
}

interface EmbeddedPageProps {
  start: string;
  /** The current URL. */
  address: string;
  onNavigate: (url: string) => void;
}

function EmbeddedPage({ start, address, onNavigate }: EmbeddedPageProps) {
  const language = useLanguage();
  const text = TEXT[language];
  // Other schemes get no frame at all and show the failure from the beginning.
  const isWebPage = /^https?:/i.test(start);
  const [isLoading, setIsLoading] = useState(isWebPage);
  // null means no failure, and an empty string a failure without a description. That is why the
  // message below tests for null and not for a truthy value.
  const [error, setError] = useState<string | null>(isWebPage ? null : '');

  // Has to keep its identity between renders. With a new function React would detach and attach
  // again, and isBlank would be true for a page that has long been loaded.
  const attachFrame = useCallback(
    (frame: HTMLIFrameElement) => {
      // Stays true until the first navigation is reported.
      let isBlank = true;
      let focused: EventTarget | null = null;
      // Remembers the element of this document that took the focus last, to give it back when the
      // page takes it.
      const noteFocus = ({ target }: FocusEvent) => void (focused = target);
      const handleEvent = (event: Event) => {
        const happened = (event as CustomEvent<EmbeddedPageEvent>).detail;
        if (happened.type === 'navigated') {
          isBlank = false;
          return onNavigate(happened.url);
        }
        if (happened.type === 'focus-taken') {
          // Copied first, because focusing the frame can fire focusin and overwrite the variable.
          const wanted = focused;
          frame.focus(); // the browser may know of the loss before this document does, for which it has the focus still
          return wanted instanceof HTMLElement && wanted.focus();
        }
        // Only the three load events get here: a start turns the spinner on, a stop or a failure
        // turns it off.
        setIsLoading(happened.type === 'load-started');
        // A new attempt removes the message of the one before.
        if (happened.type === 'load-started') setError(null);
        if (happened.type === 'load-failed') setError(happened.description);
        if (happened.type === 'load-stopped' && isBlank) setError(''); // a download, which the sandbox refuses
      };
      frame.addEventListener(EMBEDDED_PAGE_EVENT, handleEvent);
      document.addEventListener('focusin', noteFocus);
      // React 19 runs this function when the frame goes; without it each reload would leave one
      // more listener on the document.
      return () => {
        frame.removeEventListener(EMBEDDED_PAGE_EVENT, handleEvent);
        document.removeEventListener('focusin', noteFocus);
      };
    },
    [onNavigate],
  );

  // The spinner and the failure lie over the frame and do not replace it: unmounting it would end
  // the page and its events.
  return (
    <div className="flex size-full flex-col">
      <div className="relative min-h-0 flex-1">
        {isWebPage && (
          <iframe
            ref={attachFrame}
            src={start}
            title={address}
            sandbox={SANDBOX}
            className="size-full bg-white"
          />
        )}
        {isLoading && (
          <div className="pointer-events-none absolute inset-0 flex items-center justify-center gap-2 bg-background/70 text-sm text-muted-foreground">
            <Spinner />
            {text.loading}
          </div>
        )}
        {error !== null && !isLoading && (
          <div className="absolute inset-0 flex flex-col items-center justify-center gap-2 bg-background p-8 text-center">
            <TriangleAlert className="size-8 text-warning" />
            <p className="font-medium">{text.failed}</p>
            <p className="max-w-md text-sm wrap-anywhere text-muted-foreground">
              {describeFailure(error, language)}
            </p>
            <Button variant="outline" className="mt-3" onClick={() => void openPage(address)}>
              <ExternalLink />
              {text.openInBrowser}
            </Button>
          </div>
        )}
      </div>
      <p className="pointer-events-none flex items-center gap-1.5 border-t bg-card px-3 py-1 text-2xs text-muted-foreground">
        <Globe className="size-3" />
        <span className="truncate">{address}</span>
      </p>
    </div>
  );
}
