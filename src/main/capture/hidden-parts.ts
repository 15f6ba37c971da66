import { isMostlyLinks } from './judge-links';
import { type Page, type PageElement, textLength, words } from './page-element';

const NOT_DISPLAYED = /(?:^|;)\s*display\s*:\s*none/i;
const INVISIBLE = /(?:^|;)\s*visibility\s*:\s*(?:hidden|collapse)/i;
const SHOWING = /(?:^|;)\s*(?:display\s*:\s*(?!none)[a-z]|visibility\s*:\s*visible)/i;
/** ".answer" or "div.answer.closed". Whether a longer one hides something depends on more than the element itself. */
const SIMPLE_SELECTOR = /^[a-z]*(?:[.#]-?[a-z_][\w-]*)+$/i;
const MOST_SELECTORS = 1000;

const BUTTONS =
  'button, summary, [role=button], [role=tab], [aria-expanded], [aria-controls], [onclick], a[href="#"]';
const HEADINGS = 'h1, h2, h3, h4, h5, h6, dt';
const MORE = /more|mehr|weiter|更多|全文|展开/i;
const LONGEST_QUESTION = 300;
const MOST_TABS = 12;
const OPENERS = `${BUTTONS}, a[href^="#"], [data-target], [data-bs-target]`;
/** What appears when somebody scrolls to it is laid out, but not visible yet. */
const APPEARING = /\b(?:wow|aos|reveal|anim\w*|elementor-invisible|translate|transform)\b/i;

/**
 * Removes what nobody sees, as it may be written for models alone. Only what a click shows stays, e.g. the answers of a FAQ:
 * a button, a tab or a heading names it or stands right above it.
 */
export function removeHiddenParts(page: Page): void {
  const { body } = page;
  body.removeAttribute('style'); // scripts show the page
  const byStyles = findHiddenByStyles(page);
  const isHidden = (part: PageElement) => {
    const style = part.getAttribute('style') ?? '';
    if (part.hasAttribute('hidden') || NOT_DISPLAYED.test(style)) return true;
    return (INVISIBLE.test(style) || byStyles.has(part)) && !APPEARING.test(`${part.className} ${style}`);
  };
  const hidden = Array.from<PageElement>(body.querySelectorAll('*')).filter(isHidden);
  const opened = findOpenedNames(body);
  const hasHeadings = hidden.filter((part) => findAbove(part)?.matches(HEADINGS)).length > 1;
  const pageLength = textLength(body);
  /** Some sites hide the whole article until it is laid out. */
  const isArticle = (part: PageElement) =>
    textLength(part) > pageLength / 2 &&
    (/visibility/i.test(part.getAttribute('style') ?? '') ||
      part.querySelector('h1, main, article') !== null);

  const isOpened = (part: PageElement) =>
    !isMostlyLinks(part, true) && // a menu
    (opened.has(part.id) || part.matches('[role=tabpanel]') || isBesideOpener(part, hasHeadings));
  const shown = new Set(hidden.filter((part) => isArticle(part) || isOpened(part)));
  for (const part of hidden) {
    if (!shown.has(part)) part.remove();
    part.removeAttribute('hidden'); // the extraction would leave it out
    part.removeAttribute('style');
  }
}

/** Marks the buttons that stand above a text each, as the questions of a FAQ do, like those that say what they open. */
export function markQuestions(body: PageElement): void {
  const alike = new Map<string, PageElement[]>();
  for (const button of body.querySelectorAll('button')) {
    let line = button;
    while (line !== body && !line.previousElementSibling && !line.nextElementSibling)
      line = line.parentElement;
    const text = line.nextElementSibling;
    if (!text?.matches('div, p, dd, ul, ol, section, table') || text.querySelector('button')) continue;
    if (!/\p{L}/u.test(text.textContent)) continue;
    const name = button.getAttribute('class') ?? '';
    alike.set(name, alike.get(name) ?? []);
    alike.get(name)?.push(button);
  }
  for (const buttons of alike.values()) {
    const names = new Set(buttons.map(({ textContent }) => words(textContent)));
    const areQuestions = names.size > 1 && names.size === buttons.length; // unlike "Buy" below each product
    for (const button of buttons) {
      if (areQuestions || asks(button)) button.setAttribute('aria-expanded', 'true');
    }
  }
}

const asks = (element: PageElement) => /[?？]\s*$/.test(element.textContent);

/** What stands right above a part, or above the box in which it comes first. */
const findAbove = (part: PageElement) => findBeside(part, 'previousSibling');

function findBeside(part: PageElement, side: 'previousSibling' | 'nextSibling'): PageElement {
  let place = part;
  for (let level = 0; level < 3 && place.parentElement; level++) {
    let beside = place[side];
    while (beside && !beside.tagName && !words(beside.textContent)) beside = beside[side];
    if (beside) return beside.tagName ? beside : undefined; // a text
    place = place.parentElement;
  }
  return undefined;
}

/** Tabs stand above the first of several parts that are alike, and "Read more" stands below. */
function isBesideOpener(part: PageElement, hasHeadings: boolean): boolean {
  const below = findBeside(part, 'nextSibling');
  if (below?.matches(BUTTONS) && MORE.test(below.textContent)) return true;
  let above = findAbove(part);
  if (above?.matches(HEADINGS) && (hasHeadings || asks(above))) return true;
  for (let parts = 1; above; parts++) {
    const buttons = above.matches(BUTTONS) ? [above] : [...above.querySelectorAll(BUTTONS)];
    if (buttons.length >= parts && textLength(above) <= LONGEST_QUESTION) {
      for (const button of buttons) button.setAttribute('aria-expanded', 'true');
      return true;
    }
    if (parts === MOST_TABS || part.matches('p') || kindOf(above) !== kindOf(part)) return false;
    above = above.previousElementSibling;
  }
  return false;
}

const kindOf = ({ tagName, classList }: PageElement) => `${tagName} ${classList[0] ?? ''}`;

/** The words in the attributes of buttons and tabs: some name a part by "aria-controls", others by "onclick". */
function findOpenedNames(body: PageElement): Set<string> {
  const names = new Set<string>();
  for (const opener of body.querySelectorAll(OPENERS)) {
    for (const attribute of opener
      .getAttributeNames()
      .filter((name: string) => !/^(?:id|class|style)$/.test(name)))
      for (const name of (opener.getAttribute(attribute) ?? '').split(/[^\w-]+/)) names.add(name);
  }
  names.delete('');
  return names;
}

/** The elements that a rule in the page itself hides, and that no other rule shows, e.g. on a wider screen. */
function findHiddenByStyles(page: Page): Set<PageElement> {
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
