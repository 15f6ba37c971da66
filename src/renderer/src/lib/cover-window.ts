import { returnFocus } from './return-focus';

/**
 * Makes everything inert that an element covers in full view, so that no key gets there. Toasts, dialogs and menus lie in
 * front of it, beside the screen in the body. Returns how to end that, which also restores the focus.
 */
export function coverWindow(element: Element): () => void {
  const opener = document.activeElement;
  const covered: Element[] = [];
  for (let at = element; at.parentElement && at.parentElement !== document.body; at = at.parentElement) {
    for (const other of at.parentElement.children) if (other !== at) covered.push(other);
  }
  for (const other of covered) other.toggleAttribute('inert', true);
  return () => {
    for (const other of covered) other.toggleAttribute('inert', false);
    returnFocus(opener);
  };
}
