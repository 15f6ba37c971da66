/**
 * Gives the focus back to what had it before a dialog or a menu opened. Not when the person has gone on to something else
 * while that faded away.
 */
export function returnFocus(opener: Element | null): void {
  const isFree = !document.activeElement || document.activeElement === document.body;
  const isThere = opener?.isConnected && opener !== document.body;
  // What led to another view took its opener away: then the person goes on writing in the new one.
  const next = isThere ? opener : document.querySelector('main [contenteditable="true"]');
  if (isFree && next instanceof HTMLElement) next.focus({ preventScroll: true });
}
