import { boxAround, type Page, type PageElement, textLength, words } from './page-element';

const NOT_DISPLAYED = /(?:^|;)\s*display\s*:\s*none/i;
const DISPLAYED = /(?:^|;)\s*display\s*:\s*(?!none)[a-z]/i;
/** In a style sheet these say little: they hold until somebody scrolls there, or for all slides but the current one. */
const UNSEEN = /(?:^|;)\s*(?:visibility\s*:\s*(?:hidden|collapse)|(?:left|right|top)\s*:\s*-(?:999|\d{5}))/i;
const CLOSED = '[hidden], dialog:not([open]), [role=dialog], [role=alertdialog]';

/** ".answer" or "div.answer.closed". Whether a longer one hides something depends on more than the element itself. */
const SIMPLE_SELECTOR = /^[a-z]*(?:[.#](?:[\w-]|\\.)+)+$/i;
const MOST_SELECTORS = 1000;

const BUTTONS =
  'button, summary, a[href="#"], a[href^="javascript:"], [role=button], [role=tab], [aria-expanded], [onclick]';

/**
 * Removes what the page hides, as it may be written for models alone. What a click shows stays, e.g. the answers of a FAQ: a
 * button or a link names it, or a button stands right above it.
 */
export function removeHiddenParts(page: Page): void {
  const { body } = page;
  body.removeAttribute('style'); // scripts show the page
  const hidden = findHidden(page);
  const names = findNames(body, hidden);
  const isOpened = (part: PageElement): boolean => {
    const above = boxAround(part).previousElementSibling;
    return names.has(part.id) || part.matches('[role=tabpanel]') || (!hidden.has(above) && isButton(above));
  };
  const length = textLength(body);
  /** Some pages hide their whole article until it is laid out. */
  const isArticle = (part: PageElement): boolean =>
    (UNSEEN.test(part.getAttribute('style') ?? '') || part.querySelector('h1, main, article') !== null) &&
    textLength(part) > length / 2;
  const shown = new Set([...hidden].filter((part) => isOpened(part) || isArticle(part)));
  for (const part of hidden) {
    if (!shown.has(part)) part.remove();
    for (const name of ['hidden', 'style', 'role']) part.removeAttribute(name); // Readability would leave it out
  }
}

function findHidden(page: Page): Set<PageElement> {
  const closed = new Set([...page.body.querySelectorAll(CLOSED), ...findHiddenByStyles(page)]);
  for (const part of page.body.querySelectorAll('[style]')) {
    const style = part.getAttribute('style') ?? '';
    const isWaiting = /animation|transform/i.test(style); // until somebody scrolls there
    if (NOT_DISPLAYED.test(style) || (UNSEEN.test(style) && !isWaiting)) closed.add(part);
    else if (DISPLAYED.test(style)) closed.delete(part); // by a script, whatever else the page says
  }
  return closed;
}

/** The elements that a rule in the page itself hides, and that no other rule shows, e.g. on a wider screen. */
function findHiddenByStyles({ body }: Page): PageElement[] {
  const styles = body.ownerDocument.querySelectorAll('style:is(:not([media]), [media=all], [media=screen])');
  const css = Array.from<PageElement>(styles)
    .map((style) => style.textContent)
    .join('\n');
  const find = (
    rules: string,
    declaration: RegExp,
    simplify: (selector: string) => string,
  ): PageElement[] => {
    const selectors = rules
      .split('}')
      .map((rule) => rule.split('{').slice(-2))
      .filter(([, declarations = '']) => declaration.test(declarations))
      .flatMap(([list = '']) => list.split(',').map((selector) => simplify(selector.trim())))
      .filter((selector) => SIMPLE_SELECTOR.test(selector));
    return selectors.length > 0 ? [...body.querySelectorAll(selectors.slice(0, MOST_SELECTORS).join())] : [];
  };
  const rules = css.replace(/\/\*[^]*?(?:\*\/|$)/g, '');
  const lasting = rules.replace(/@[^{};@]+\{(?:[^{}]*\{[^{}]*\})*[^{}]*\}/g, ''); // unlike those for narrow screens
  const shown = new Set(
    find(rules, DISPLAYED, (selector) => selector.replace(/^.*[\s>~+]|(?<!\\):[^]*/g, '')),
  );
  return find(lasting, NOT_DISPLAYED, (selector) => selector).filter((part) => !shown.has(part));
}

/** The words in the attributes of buttons and links: some name a part by "aria-controls", others by "#part" or a script. */
function findNames(body: PageElement, hidden: Set<PageElement>): Set<string> {
  const names = new Set<string>();
  for (const opener of body.querySelectorAll(`a, ${BUTTONS}, [aria-controls]`)) {
    if (hidden.has(opener)) continue;
    for (const attribute of opener.getAttributeNames()) {
      if (!/^(?:aria-controls|data-.+|href|on.+)$/.test(attribute)) continue;
      const value = opener.getAttribute(attribute) ?? '';
      const place = attribute === 'href' ? value.replace(/^(?!javascript:)[^#]*/i, '') : value;
      for (const name of place.split(/[^\w-]+/)) names.add(name);
    }
  }
  names.delete('');
  return names;
}

/** A button that sends a form opens nothing, and neither does one in a line that says more. */
function isButton(line?: PageElement): boolean {
  const button = line?.matches(BUTTONS) ? line : line?.querySelector(BUTTONS);
  if (!button || (button.closest('form') && button.getAttribute('type') !== 'button')) return false;
  return words(button.textContent) === words(line?.textContent ?? '');
}
