import { SIMPLE_SELECTOR } from './hidden-by-styles';
import { nameOf, type Page, type PageElement } from './page-element';

const STRUCK = 'del, s, strike';
const STRIKING = '[style*=line-through], .line-through, .text-decoration-line-through';
const OLD_PRICE = /\b(?:old|was)-?price\b|price(?:-[\w-]*-|-*)(?:old|was)\b/i;
/** "1 299,00" is one. */
const NUMBER = /\d(?:[\s.,'’]?\d)*/g;
const ROWS = 'table, thead, tbody, tr, ul, ol';
const MOST_SELECTORS = 100;

/** Marks what only styles strike through, e.g. the price before a sale, or a train that is cancelled. */
export function strikeByStyles(page: Page): void {
  const selectors = findStriking(page).slice(0, MOST_SELECTORS);
  const parts: PageElement[] = [
    ...page.body.querySelectorAll([STRIKING, ...selectors].join()),
    ...Array.from<PageElement>(page.body.querySelectorAll('[class]')).filter(isOldPrice),
  ];
  for (const part of parts) {
    for (const box of part.matches(ROWS) ? part.querySelectorAll('td, th, li') : [part]) {
      if (box.closest(STRUCK) || box.querySelector(STRUCK)) continue;
      const struck = page.createElement('s');
      struck.append(...box.childNodes);
      box.append(struck);
    }
  }
}

/** The selectors of the rules in the page itself, as far as they depend on nothing but the element. */
const findStriking = (page: Page): string[] =>
  Array.from<PageElement>(page.querySelectorAll('style'))
    .flatMap(({ textContent }) => textContent.split('}'))
    .flatMap((rule: string) => {
      const [declarations = '', selectors = ''] = rule.split('{').toReversed();
      return declarations.includes('line-through') ? selectors.split(',') : [];
    })
    .map((selector) => selector.trim())
    .filter((selector) => SIMPLE_SELECTOR.test(selector));

/** Not a box around the old price and the new one. Shops often keep the styles elsewhere. */
const isOldPrice = (part: PageElement): boolean =>
  OLD_PRICE.test(nameOf(part)) && part.textContent.match(NUMBER)?.length === 1;
