import { isMostlyLinks, listsFacts } from './judge-links';
import { nameOf, type PageElement, textLength, words } from './page-element';

const BUTTONS =
  'button, summary, [role=button], [role=tab], [aria-expanded], [aria-controls], [onclick], a[href="#"], a[href^="javascript:"]';
const OPENERS = `${BUTTONS}, a[href^="#"], [data-target], [data-bs-target], [data-tab]`;
const FIELDS = 'input, select, textarea';
/** What leads to another page or takes an input opens nothing here. */
const OTHER_USE = `a[href]:not([href*="#"], [href^="javascript:"], [href=""]), ${FIELDS}`;
const IN_LINE = 'a, b, em, i, small, span, strong, sup';
const HEADINGS = 'h1, h2, h3, h4, h5, h6, dt';
const MORE = /\b(?:more|mehr|weiterlesen|(?:show|see|view) all|alle anzeigen)\b|更多|全文|全部|展开/i;
const SENTENCE = /[.,;!。，；！]$/;
/** Scripts fill it and put it elsewhere. */
const TEMPLATE = /\{\{|<%/;
const DIALOG = /\b(?:dialog|lightbox|modal|overlay|popup)\b/i;
const UNSEEN = /^(?:#comment|NOSCRIPT|STYLE|TEMPLATE)$/;
const LONGEST_MORE = 30;
const LONGEST_LABEL = 80;
const LONGEST_QUESTION = 300;
const MOST_NEIGHBOURS = 12;
/** Empty ones count, too: a page may have any number. */
const MOST_STEPS = 100;

type Side = 'previousSibling' | 'nextSibling';

/**
 * Finds the hidden parts that a click shows. Either the page names them for a button, or they have a label: a heading, or
 * a few words that lead nowhere else, alone with their part or in a row of such labels.
 */
export function findOpenedParts(body: PageElement, hidden: Set<PageElement>): Set<PageElement> {
  const names = findOpenedNames(body, hidden);
  const isLabel = (...nodes: PageElement[]): boolean => {
    const text = words(nodes.map(({ textContent }) => textContent).join(' '));
    return (
      /[\p{L}\p{N}]/u.test(text) &&
      text.length <= (asks(text) ? LONGEST_QUESTION : LONGEST_LABEL) &&
      !SENTENCE.test(text) &&
      !nodes.some((node) => hidden.has(node) || node.matches?.(OTHER_USE) || node.querySelector?.(OTHER_USE))
    );
  };
  const saysMore = (node?: PageElement): boolean =>
    node?.tagName !== undefined &&
    !hidden.has(node) &&
    MORE.test(node.textContent) &&
    (node.matches(BUTTONS) || (textLength(node) <= LONGEST_MORE && isLabel(node)));

  /** Whether "Allergens" and its text stand beside "Shipping" and its text. */
  const isInRow = (label: PageElement, part: PageElement, [otherLabel, otherPart]: PageElement[]): boolean =>
    isAlike(label, otherLabel) &&
    isAlike(part, otherPart) &&
    isLabel(otherLabel) &&
    (hidden.has(otherPart) || !isAlike(label, part));

  const hasLabel = (part: PageElement, above: PageElement[], below: PageElement[]): boolean => {
    const [label] = above;
    if (!label.tagName && part.matches(IN_LINE)) return false; // words within a sentence
    if (part.previousElementSibling?.matches(FIELDS)) return false; // what is wrong with an input
    if (below.length === 0 && isLabel(...above.toReversed())) return true;
    return (
      isLabel(label) &&
      (asks(label.textContent) ||
        isList(part) ||
        label.matches?.(HEADINGS) ||
        isInRow(label, part, [above[2], above[1]]) ||
        isInRow(label, part, below))
    );
  };

  /** Tabs are as many as the parts below them, which are alike. */
  const hasTab = (part: PageElement, above: PageElement[], below: PageElement[]): boolean => {
    const others = below.findIndex((node) => !isAlike(node, part));
    let parts = 1 + (others === -1 ? below.length : others);
    const [outer] = neighboursOf(outermost(above.at(-1), 'previousSibling'), 'previousSibling');
    for (const row of [...above, outer]) {
      if (!row?.tagName) return false;
      if (!hidden.has(row) && hasButtons(row, row === above[0] ? 1 : parts)) return true;
      const tabs = itemsOf(row);
      if (parts > 1 && tabs.length === parts && tabs.every((tab) => isLabel(tab))) return true;
      if (part.matches('p') || !isAlike(row, part)) return false;
      parts++;
    }
    return false;
  };

  const aboveMore = new Set<PageElement>();
  const isOpened = (part: PageElement): boolean => {
    const [next] = neighboursOf(outermost(part, 'nextSibling'), 'nextSibling');
    if (aboveMore.has(next) || saysMore(next)) aboveMore.add(part); // the last of several rows stands beside the button
    if (names.has(part.id) || part.matches('[role=tabpanel]') || aboveMore.has(part)) return true;
    const place = outermost(part, 'previousSibling');
    const above = neighboursOf(place, 'previousSibling');
    const below = neighboursOf(place, 'nextSibling');
    const [label] = above;
    if (!label || TEMPLATE.test(part.textContent) || DIALOG.test(nameOf(part))) return false;
    if (hasTab(place, above, below)) return true;
    if (isMostlyLinks(part, false)) return false; // a menu
    return saysMore(label) || saysMore(label.lastElementChild) || hasLabel(place, above, below);
  };
  return new Set(
    [...hidden]
      .toReversed()
      .filter((part) => hasContent(part) && !isMostlyLinks(part, true) && isOpened(part)),
  );
}

const hasContent = (part: PageElement) =>
  words(part.textContent) !== '' || part.querySelector('img') !== null;

/** The box that a part begins or ends, if nothing but boxes stands between their edges. */
function outermost(part: PageElement, side: Side): PageElement {
  let place = part;
  for (let level = 0; level < 2 && place.parentElement && !neighboursOf(place, side, 1)[0]; level++)
    place = place.parentElement;
  return place;
}

/** The nearest texts and elements with text, from the inside outwards. */
function neighboursOf(part: PageElement, side: Side, most = MOST_NEIGHBOURS): PageElement[] {
  const found: PageElement[] = [];
  let node = part[side];
  for (let steps = 0; node && steps < MOST_STEPS && found.length < most; steps++, node = node[side]) {
    if (!UNSEEN.test(node.nodeName) && words(node.textContent)) found.push(node);
  }
  return found;
}

/** The week below "Open today" may be one. */
const isList = (part: PageElement): boolean =>
  part.matches('dl, ol, table, ul') || (part.childElementCount > 2 && listsFacts(part));

/** Whether the row has so many buttons and is no text with a button. Marks them, as they belong to the text. */
function hasButtons(row: PageElement, count: number): boolean {
  const buttons = row.matches(BUTTONS) ? [row] : [...row.querySelectorAll(BUTTONS)];
  if (buttons.length < count || textLength(row) > LONGEST_QUESTION) return false;
  if (row.querySelectorAll('p, li, section').length > buttons.length) return false;
  for (const button of buttons) button.setAttribute('aria-expanded', 'true');
  return true;
}

function itemsOf(row: PageElement): PageElement[] {
  let box = row;
  while (box.childElementCount === 1) box = box.firstElementChild;
  return box.childElementCount <= MOST_NEIGHBOURS ? [...box.children] : [];
}

/** Of one kind, whatever else their classes say, e.g. that one is open. */
const isAlike = (a?: PageElement, b?: PageElement): boolean =>
  a?.tagName !== undefined &&
  a.tagName === b?.tagName &&
  (a.className === b.className || [...a.classList].some((name) => b.classList.contains(name)));

const asks = (text: string) => /[?？]\s*$/.test(text);

/** The words in the attributes of buttons and tabs: some name a part by "aria-controls", others by "onclick". */
function findOpenedNames(body: PageElement, hidden: Set<PageElement>): Set<string> {
  const names = new Set<string>();
  for (const opener of body.querySelectorAll(OPENERS)) {
    if (hidden.has(opener)) continue;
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
      if (areQuestions || asks(button.textContent)) button.setAttribute('aria-expanded', 'true');
    }
  }
}
