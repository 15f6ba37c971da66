import type { parseHTML } from 'linkedom';

export type Page = ReturnType<typeof parseHTML>['document'];
export type PageElement = Page['body'];

export const words = (text: string) => text.replace(/\s+/g, ' ').trim();
export const withoutSpaces = (text: string) => text.replace(/\s+/g, '');
export const textLength = (element: PageElement) => words(element.textContent).length;
/** The words of its id and its classes. */
export const nameOf = (element: PageElement) =>
  `${element.id} ${element.getAttribute('class') ?? ''}`.replaceAll('_', '-');

export function rename(element: PageElement, tag: string): void {
  const renamed = element.ownerDocument.createElement(tag);
  for (const name of element.getAttributeNames()) renamed.setAttribute(name, element.getAttribute(name));
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
}
