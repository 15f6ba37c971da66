/**
 * Restores the focus to the element that had it before a dialog or a menu opened, unless something else has received it
 * during the fade-out.
 */
export function returnFocus(opener: Element | null): void {
  const isFree = !document.activeElement || document.activeElement === document.body;
  const isThere = opener?.isConnected && opener !== document.body;
  // The opener is gone when the dialog led to another view: then the text editor of that view gets the focus.
  const next = isThere ? opener : document.querySelector('main [contenteditable="true"]');
  if (isFree && next instanceof HTMLElement) next.focus({ preventScroll: true });
}
