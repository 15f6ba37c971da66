import { findHiddenByStyles, INVISIBLE, NOT_DISPLAYED } from './hidden-by-styles';
import { isMostlyLinks } from './judge-links';
import { type Page, type PageElement, textLength, words } from './page-element';

const BUTTONS =
  'button, summary, [role=button], [role=tab], [aria-expanded], [aria-controls], [onclick], a[href="#"], a[href^="javascript:"]';
const OPENERS = `${BUTTONS}, a[href^="#"], [data-target], [data-bs-target], [data-tab]`;
const HEADINGS = 'h1, h2, h3, h4, h5, h6, dt';
const MORE = /\b(?:more|mehr|weiterlesen|(?:show|see|view) all|alle anzeigen)\b|更多|全文|全部|展开/i;
const LONGEST_QUESTION = 300;
const MOST_TABS = 12;
/** What appears when somebody scrolls to it, or on a wide screen. */
const APPEARING =
  /\b(?:wow|aos|reveal|anim\w*|elementor-invisible|translate|transform|(?:sm|md|lg|xl):(?:block|flex|grid|inline|table))\b/i;

/**
 * Removes what nobody sees, as it may be written for models alone. Only what a click shows stays, e.g. the answers of a FAQ:
 * a button, a tab or a heading names it or stands right beside it.
 */
export function removeHiddenParts(page: Page): void {
  const { body } = page;
  body.removeAttribute('style'); // scripts show the page
  const hidden = findHidden(page);
  const opened = findOpened(body, hidden);
  const mayBeArticle = (part: PageElement) =>
    INVISIBLE.test(part.getAttribute('style') ?? '') || part.querySelector('h1, main, article') !== null;
  const articles = new Set(hidden.filter((part) => !opened.has(part) && mayBeArticle(part)));
  for (const part of hidden) if (!opened.has(part) && !articles.has(part)) part.remove();
  // Some sites hide the whole article until it is laid out.
  const pageLength = textLength(body);
  for (const part of articles) if (textLength(part) <= pageLength / 2) part.remove();
  for (const part of hidden) {
    part.removeAttribute('hidden'); // the extraction would leave it out
    part.removeAttribute('style');
  }
}

function findHidden(page: Page): PageElement[] {
  const byStyles = findHiddenByStyles(page);
  return Array.from<PageElement>(page.body.querySelectorAll('*')).filter((part) => {
    const style = part.getAttribute('style') ?? '';
    if (part.hasAttribute('hidden') || NOT_DISPLAYED.test(style)) return true;
    return (INVISIBLE.test(style) || byStyles.has(part)) && !APPEARING.test(`${part.className} ${style}`);
  });
}

function findOpened(body: PageElement, hidden: PageElement[]): Set<PageElement> {
  const names = findOpenedNames(body);
  const questions = new Set(hidden.map((part) => findBeside(part, 'previousSibling')).filter(isQuestion));
  const belowMore = new Set<PageElement>();
  const isOpened = (part: PageElement): boolean => {
    const above = findBeside(part, 'previousSibling');
    const below = findBeside(part, 'nextSibling');
    if (below && (belowMore.has(below) || (below.matches(BUTTONS) && MORE.test(below.textContent))))
      belowMore.add(part); // the last of several rows stands beside the button
    return (
      names.has(part.id) ||
      part.matches('[role=tabpanel]') ||
      belowMore.has(part) ||
      (questions.has(above) && (questions.size > 1 || (above.matches(HEADINGS) && asks(above)))) ||
      isBelowButton(part, above)
    );
  };
  return new Set(hidden.toReversed().filter((part) => !isMostlyLinks(part, true) && isOpened(part)));
}

/** A heading or a text that asks something may open what stands below it, if there are several. */
const isQuestion = (above?: PageElement): boolean =>
  above !== undefined && textLength(above) <= LONGEST_QUESTION && (above.matches(HEADINGS) || asks(above));

const asks = (element: PageElement) => /[?？]\s*$/.test(element.textContent);

/** What stands right above or below a part, or the box in which it comes first or last. */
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

/** Tabs stand above the first of several parts that are alike. */
function isBelowButton(part: PageElement, first: PageElement): boolean {
  let above = first;
  for (let parts = 1; above; parts++) {
    const buttons = above.matches(BUTTONS) ? [above] : [...above.querySelectorAll(BUTTONS)];
    const isRow = above.querySelectorAll('p, li, section').length <= buttons.length; // not a text with a button
    if (isRow && buttons.length >= parts && textLength(above) <= LONGEST_QUESTION) {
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
