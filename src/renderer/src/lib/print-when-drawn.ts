import { startStopwatch } from '../../../shared/stopwatch';

/** Pictures, charts and diagrams in a text that are still being loaded or drawn. */
const UNFINISHED = ':is(.message-list, .file-text) [aria-busy=true]';
/** Then it is printed as it is. */
const GIVE_UP_MS = 10_000;
const LOOK_EVERY_MS = 100;

const isMac = navigator.userAgent.includes('Mac');

/**
 * Prints (Ctrl+P) only when the whole text is drawn. The browser prints right after its event "beforeprint", with which messages
 * and pictures out of sight only begin to be rendered.
 */
export function printWhenDrawn(): void {
  let isWaiting = false;
  const print = async () => {
    isWaiting = true;
    const elapsed = startStopwatch();
    do {
      window.dispatchEvent(new Event('beforeprint')); // again for the pictures in messages that it has rendered
      await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
    } while (document.querySelector(UNFINISHED) && elapsed() < GIVE_UP_MS);
    isWaiting = false;
    window.print();
  };
  window.addEventListener('keydown', (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (key.toLowerCase() !== 'p' || !(isMac ? metaKey : ctrlKey) || altKey || shiftKey) return;
    event.preventDefault();
    if (!isWaiting) void print();
  });
}
