/*
 * Collapses or removes white space to compare and measure text, swaps an element's tag, and climbs
 * from an element through parents in which it has no sibling elements.
 */
import type { parseHTML } from 'linkedom';

export type Page = ReturnType<typeof parseHTML>['document'];
export type PageElement = Page['body'];

export const words = (text: string) => text.replace(/\s+/g, ' ').trim();
export const withoutSpaces = (text: string) => text.replace(/\s+/g, '');
export const textLength = (element: PageElement) => words(element.textContent).length;

export function rename(element: PageElement, tag: string): void {
  const renamed = element.ownerDocument.createElement(tag);
  for (const name of element.getAttributeNames()) renamed.setAttribute(name, element.getAttribute(name));
  // This moves the nodes instead of copying them, so references to children stay valid while
  // `element` ends up empty and detached.
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
}

/** The outermost box that holds no other element. */
export function boxAround(part: PageElement): PageElement {
  let box = part;
  // Text beside the box does not stop the climb, so `showPictures` also compares the texts.
  while (!box.previousElementSibling && !box.nextElementSibling && !box.matches('td, a, button, body'))
    box = box.parentElement;
  return box;
}
