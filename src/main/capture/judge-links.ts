import { type PageElement, textLength, words } from './page-element';

export const PRICE = /[$€£¥₹元]|\b(?:CHF|EUR|USD|GBP)\b|\d[.,]\d\d(?!\d)/;
const FACTS =
  /[$€£¥₹元]|\b(?:CHF|EUR|USD|GBP)\b|\d[.,:]\d\d(?!\d)|\d ?(?:k?g|[mcd]?l|oz|cups?|tbsp|tsp|EL|TL|Uhr|am|pm)\b|\d ?[克点时]/g;
/** "Line 4" or "12 May", unlike the page numbers of a list. */
const LABEL = /\d.*\p{L}|\p{L}.*\d/u;
const LONGEST_NAME = 30;
const LONGEST_FACT = 60;

const isCard = (link: PageElement): boolean =>
  link.querySelector('p') !== null ||
  Array.from<PageElement>(link.children).filter((part) => words(part.textContent)).length > 1;

/** Links that name a price, a phone number or a mail address say something themselves. So do whole cards that are links. */
export function isMostlyLinks(element: PageElement, isMain: boolean): boolean {
  const links = element.matches('a[href]') ? [element] : element.querySelectorAll('a[href]');
  let length = 0;
  for (const link of links) {
    const says =
      /^(?:tel|mailto):/.test(link.getAttribute('href') ?? '') ||
      PRICE.test(link.textContent) ||
      (textLength(link) <= LONGEST_NAME && LABEL.test(words(link.textContent))) ||
      (isMain && (isCard(link) || link.closest('code, pre') !== null));
    if (!says) length += textLength(link);
  }
  return (
    length > textLength(element) * (isMain ? 0.75 : 0.5) &&
    !listsFacts(element) &&
    !(isMain && isNamedList(element))
  );
}

/** Names below a heading of their own, e.g. those of doctors. Headlines are longer. */
const isNamedList = (element: PageElement): boolean =>
  [element.previousElementSibling, element.firstElementChild].some((part) =>
    part?.matches('h2, h3, h4, h5, h6'),
  ) && textLength(element) <= element.querySelectorAll('a[href]').length * LONGEST_NAME;

/** Links to other articles, whose headlines are longer than the names of things. */
export const hasHeadlines = (element: PageElement): boolean => {
  const links = Array.from<PageElement>(element.querySelectorAll('a[href]')).filter((link) =>
    words(link.textContent),
  );
  const length = links.reduce((sum, link) => sum + textLength(link), 0);
  return links.length > 2 && length > links.length * LONGEST_NAME && length > textLength(element) / 4;
};

/** Short links with as many prices, times or amounts, as on the programme of a cinema. Headlines are longer. */
export function listsFacts(element: PageElement): boolean {
  const links = Array.from<PageElement>(
    element.matches('a[href]') ? [element] : element.querySelectorAll('a[href]'),
  );
  const facts = words(element.textContent).match(FACTS)?.length ?? 0;
  const length = links.reduce((sum, link) => sum + textLength(link), 0);
  return (
    facts * 2 >= links.length &&
    length <= links.length * LONGEST_NAME &&
    textLength(element) <= facts * LONGEST_FACT
  );
}
