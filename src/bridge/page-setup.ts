import type { FromPage, PageLook, PageStart, PageState } from '../shared/wire';

/** Makes a page behave like a program's window instead of a browser tab: links, file drops, zoom, shortcuts. */

/** Blocks navigation: links open outside the window, and a file dropped beside its target does not replace the page. */
export function blockNavigation(openLink: (url: string) => void): void {
  navigation.addEventListener('navigate', (event) => {
    const staysHere = event.destination.sameDocument || event.navigationType === 'reload';
    if (staysHere || event.downloadRequest !== null || !event.cancelable) return;
    event.preventDefault();
    openLink(event.destination.url);
  });
  // The browser announces no navigation to a mail link, nor one that it wants to open in a new tab, and the page's
  // sandbox stops both.
  for (const type of ['click', 'auxclick'] as const) {
    window.addEventListener(type, (event) => {
      const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
      if (!link || event.defaultPrevented || event.button > 1) return;
      const wantsTab = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
      if (!wantsTab && link.protocol !== 'mailto:') return;
      event.preventDefault();
      openLink(link.href);
    });
  }
  for (const type of ['dragover', 'drop'] as const) {
    window.addEventListener(type, (event) => {
      if (event.defaultPrevented) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
}

/**
 * Returns the function that applies zoom and theme colour. It works through an adopted style sheet, because the
 * document has no element yet that could carry a style.
 */
export function prepareLook(): (look: PageLook) => void {
  const zoomSheet = new CSSStyleSheet();
  const themeColor = Object.assign(document.createElement('meta'), { name: 'theme-color' });
  document.adoptedStyleSheets.push(zoomSheet);
  window.addEventListener('DOMContentLoaded', () => document.head.append(themeColor));
  return ({ zoom, frameColor }) => {
    // Viewport units do not know this zoom, so the variable tells it to them.
    zoomSheet.replaceSync(`:root { zoom: ${zoom}; --zoom: ${zoom} }`);
    themeColor.content = frameColor;
  };
}

/** Forwards the program's keyboard shortcuts to the main process and hides their key events from the page. */
export function forwardShortcuts(
  { shortcutModifier, shortcutKeys }: PageStart,
  press: (key: string) => void,
): void {
  const take = (event: KeyboardEvent) => {
    if (!event[shortcutModifier] || !shortcutKeys.includes(event.key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    press(event.key);
  };
  window.addEventListener('keydown', take, { capture: true });
}

/**
 * Disables the browser's own zoom by Ctrl and mouse wheel: it would add to the program's zoom, and no key could reset
 * it. A non-passive wheel listener delays scrolling, so it is registered only while Ctrl is held.
 */
export function disableWheelZoom(): void {
  const refuse = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  const watch = (event: KeyboardEvent) => {
    if (event.ctrlKey) window.addEventListener('wheel', refuse, { passive: false });
    else window.removeEventListener('wheel', refuse);
  };
  window.addEventListener('keydown', watch, { capture: true });
  window.addEventListener('keyup', watch, { capture: true });
}

/** Keys of the browser that lead out of the program, with Control or Command: save, open and view source. */
const BROWSER_KEYS = ['s', 'o', 'u'];

/** Suppresses what belongs to a browser and not to a program. The page's own listeners come first. */
export function hideBrowser(): void {
  window.addEventListener('keydown', (event) => {
    const isPlain = (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey;
    if (isPlain && BROWSER_KEYS.includes(event.key.toLowerCase())) event.preventDefault();
  });
  // The browser's menu is of use where there is something to copy, paste or save.
  window.addEventListener('contextmenu', (event) => {
    const isUseful = event
      .composedPath()
      .some(
        (target) =>
          target instanceof Element &&
          target.matches('a[href], img, textarea, input, [contenteditable=true]'),
      );
    if (!isUseful && String(getSelection()) === '') event.preventDefault();
  });
}

export function reportState(tell: (message: FromPage) => void): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const report = () => tell(['state', readState(dark.matches)]);
  dark.addEventListener('change', report);
  document.addEventListener('visibilitychange', report);
  report();

  const observer = new PerformanceObserver((list) => {
    const [paint] = list.getEntriesByName('first-contentful-paint');
    if (!paint) return;
    observer.disconnect();
    tell(['painted', performance.timeOrigin + paint.startTime]);
  });
  observer.observe({ type: 'paint', buffered: true });
}

function readState(prefersDark: boolean): PageState {
  const { availLeft, availTop, availWidth, availHeight } = screen as Screen &
    Record<'availLeft' | 'availTop', number>;
  const workArea = { x: availLeft, y: availTop, width: availWidth, height: availHeight };
  return { prefersDark, isMinimized: document.hidden, workArea };
}
