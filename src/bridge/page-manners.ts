import type { FromPage, PageLook, PageStart, PageState } from '../shared/wire';

/** How a page behaves that is a window of a program rather than a tab of a browser. */

/** Links lead out of the window, and a file dropped beside its target does not replace the page. */
export function keepToItself(openLink: (url: string) => void): void {
  navigation.addEventListener('navigate', (event) => {
    const staysHere = event.destination.sameDocument || event.navigationType === 'reload';
    if (staysHere || event.downloadRequest !== null || !event.cancelable) return;
    event.preventDefault();
    openLink(event.destination.url);
  });
  for (const type of ['dragover', 'drop'] as const) {
    window.addEventListener(type, (event) => {
      if (event.defaultPrevented) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
}

/** Answers the way to change zoom and colour, even before the page has an element that could carry a style. */
export function prepareLook(): (look: PageLook) => void {
  const zoomSheet = new CSSStyleSheet();
  const themeColor = Object.assign(document.createElement('meta'), { name: 'theme-color' });
  document.adoptedStyleSheets.push(zoomSheet);
  window.addEventListener('DOMContentLoaded', () => document.head.append(themeColor));
  return ({ zoom, frameColor }) => {
    zoomSheet.replaceSync(`:root { zoom: ${zoom} }`);
    themeColor.content = frameColor;
  };
}

/** The page does not see the keys that the main process wants for itself. */
export function takeShortcuts(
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
 * The browser's own zoom, by wheel, would add to ours and have no key to take it back. A listener that may refuse to
 * scroll makes scrolling wait for it, so there is one only while the key is held.
 */
export function refuseWheelZoom(): void {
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
