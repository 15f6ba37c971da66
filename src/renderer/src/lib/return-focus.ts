/** What had the focus before each menu opened, by the menu's element. */
const focusBefore = new WeakMap<Element, Element | null>();

/** The `ref` of a menu: a dialog that one of its items opens restores the focus to where it was before the menu. */
export function rememberFocus(menu: Element | null): void {
  if (menu) focusBefore.set(menu, document.activeElement);
}

/**
 * Restores the focus to the element that had it before a dialog or a menu opened, unless something else has received it
 * during the fade-out.
 */
export function returnFocus(opener: Element | null): void {
  const menu = opener?.closest('[role=menu]');
  const isThere = (element?: Element | null) => element?.isConnected && element !== document.body;
  const found = [opener, menu && focusBefore.get(menu)].find(isThere);
  // The opener is gone when the dialog led to another view: then the text editor of that view gets the focus.
  const next = found ?? document.querySelector('main [contenteditable="true"]');
  const isFree = !document.activeElement || document.activeElement === document.body;
  if (isFree && next instanceof HTMLElement) next.focus({ preventScroll: true });
}
