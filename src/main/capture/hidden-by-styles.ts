import type { Page, PageElement } from './page-element';

export const NOT_DISPLAYED = /(?:^|;)\s*display\s*:\s*none/i;
export const INVISIBLE = /(?:^|;)\s*visibility\s*:\s*(?:hidden|collapse)/i;
export const DISPLAYED = /(?:^|;)\s*display\s*:\s*(?!none)[a-z]/i;
export const SHOWING = new RegExp(`${DISPLAYED.source}|(?:^|;)\\s*visibility\\s*:\\s*visible`, 'i');
/** ".answer" or "div.answer.closed". Whether a longer one hides something depends on more than the element itself. */
const SIMPLE_SELECTOR = /^[a-z]*(?:[.#]-?[a-z_][\w-]*)+$/i;
const MOST_SELECTORS = 1000;

/** The elements that a rule in the page itself hides, and that no other rule shows, e.g. on a wider screen. */
export function findHiddenByStyles(page: Page): Set<PageElement> {
  const hiding = new Set<string>();
  const showing = new Set<string>();
  for (const style of page.querySelectorAll(
    'style:is(:not([media]), [media=all], [media=screen]):not(noscript *)',
  )) {
    let depth = 0; // within "@media" and the like
    for (const rule of style.textContent.replace(/\/\*[^]*?(?:\*\/|$)|<!--|-->/g, '').split('}')) {
      const [declarations = '', selectors = '', ...outer] = rule.split('{').toReversed();
      depth += outer.length;
      const isHiding = NOT_DISPLAYED.test(declarations) || INVISIBLE.test(declarations);
      if (selectors && (isHiding ? depth === 0 : SHOWING.test(declarations))) {
        for (const selector of selectors.split(',')) {
          const [last = ''] = selector
            .trim()
            .split(/[\s>~+]+/)
            .slice(-1);
          if (!isHiding) showing.add(last.replace(/:.*/, ''));
          else if (last === selector.trim()) hiding.add(last);
        }
      }
      if (!selectors) depth = Math.max(0, depth - 1);
    }
  }
  const find = (selectors: Set<string>): PageElement[] => {
    const simple = [...selectors]
      .filter((selector) => SIMPLE_SELECTOR.test(selector))
      .slice(0, MOST_SELECTORS);
    return simple.length > 0 ? [...page.body.querySelectorAll(simple.join())] : [];
  };
  const hidden = new Set(find(hiding));
  if (hidden.size > 0) for (const shown of find(showing)) hidden.delete(shown);
  return hidden;
}
