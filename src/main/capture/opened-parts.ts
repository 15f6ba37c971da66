import { isMostlyLinks, PRICE } from './judge-links';
import { nameOf, type PageElement, textLength, words } from './page-element';

const OPENERS =
  'button, summary, [role=button], [role=tab], [aria-expanded], [aria-controls], [onclick], a[href^="javascript:"], a[href^="#"], [data-target], [data-bs-target], [data-tab]';
const FIELDS = 'input:not([type=hidden]), select, textarea';
/** What leads to another page or takes an input opens nothing here. */
const OTHER_USE = `a[href]:not([href*="#"], [href^="javascript:"], [href=""]), ${FIELDS}`;
const WITHOUT_TEXT = `img, video, iframe, canvas, ${FIELDS}`;
const IN_LINE = 'a, b, em, i, small, span, strong, sup';
/** "Load more" and "Learn more" open no part of the page. */
const MORE =
  /(?<!\b(?:load|learn|out) )\bmore\b|\bmehr\b(?! (?:erfahren|laden))|weiterlesen|\b(?:(?:show|see|view) all|alle anzeigen)\b|更多|全文|全部|展开/i;
const HOURS = /\d:\d\d|\d ?(?:[-–—]|to\b|bis\b|[ap]m\b|uhr\b|[点时])/i;
const SENTENCE = /(?:[^.]\.|[,;!。，；！])$/;
/** Scripts fill it and put it elsewhere. */
const TEMPLATE = /\{\{|<%/;
const DIALOG = /\b(?:dialog|lightbox|modal|overlay|popup)\b/i;
const UNSEEN = /^(?:NOSCRIPT|STYLE|TEMPLATE)$/;
const TEXT_NODE = 3;
/** A plus or an arrow beside a label says nothing. */
const LETTER = /[\p{L}\p{N}]/u;
const LONGEST_MORE = 30;
const LONGEST_LABEL = 80;
const LONGEST_MESSAGE = 150;
const LONGEST_QUESTION = 300;
const MOST_TABS = 12;

type Side = 'previousSibling' | 'nextSibling';

interface Labelled {
  asks: boolean;
  parts: PageElement[];
  next: PageElement;
}

/**
 * Finds the hidden parts that a click shows, and no message that waits for its time, e.g. "Sold out". Either the page names
 * them for a button, or a tab or "Read more" stands beside them, or they stand in a row of labels with nothing else to show.
 */
export function findOpenedParts(body: PageElement, hidden: Set<PageElement>): Set<PageElement> {
  const names = findOpenedNames(body, hidden);
  const isUnseen = (node: PageElement) => hidden.has(node) || UNSEEN.test(node.nodeName);
  const filled = findFilled(body, isUnseen);
  const isShown = (node: PageElement): boolean =>
    node.nodeType === TEXT_NODE ? LETTER.test(node.textContent) : filled.has(node) && !isUnseen(node);
  const above = findNeighbours('previousSibling', isShown);
  const below = findNeighbours('nextSibling', isShown);

  /** The box around the part that shows nothing else. */
  const boxOf = (part: PageElement): PageElement => {
    let box = part;
    while (box.parentElement && box !== body && !filled.has(box.parentElement)) box = box.parentElement;
    return box;
  };

  const isLabel = (node: PageElement): boolean => {
    const text = words(node.textContent);
    return (
      text.length <= (asks(text) ? LONGEST_QUESTION : LONGEST_LABEL) &&
      !SENTENCE.test(text) &&
      !node.matches?.(OTHER_USE) &&
      !node.querySelector?.(OTHER_USE)
    );
  };

  const saysMore = (node?: PageElement): boolean =>
    node?.tagName !== undefined &&
    MORE.test(node.textContent) &&
    (node.matches(OPENERS) || textLength(node) <= LONGEST_MORE) &&
    isLabel(node);

  /** Whether the part goes on with the text or the list above it, and a "Read more" stands between them or below. */
  const isRest = (part: PageElement, box: PageElement): boolean => {
    const text = above(box);
    const next = below(box) ?? below(box.parentElement) ?? below(box.parentElement?.parentElement);
    return (
      (saysMore(next) || saysMore(text) || saysMore(text?.lastElementChild)) &&
      (text?.nodeType === TEXT_NODE || isAlike(text, box) || textLength(part) > LONGEST_MESSAGE)
    );
  };

  /** Tabs are as many as the parts below them, which are alike. */
  const hasTab = (part: PageElement): boolean => {
    if (part.matches(`p, ${IN_LINE}`) || (PRICE.test(part.textContent) && textLength(part) <= LONGEST_MORE))
      return false;
    let first = part;
    let count = 1;
    for (let node = part.nextElementSibling; count <= MOST_TABS && isAlike(node, part); count++)
      node = node.nextElementSibling;
    for (; count <= MOST_TABS && isAlike(first.previousElementSibling, part); count++)
      first = first.previousElementSibling;
    const row = above(first) ?? above(first.parentElement);
    const tabs = row?.tagName && count > 1 ? itemsOf(row) : [];
    const isTab = (tab: PageElement) =>
      isLabel(tab) &&
      tab.tagName === tabs[0].tagName &&
      (!tab.className || !tabs[0].className || isAlike(tab, tabs[0]));
    if (tabs.length !== count || !tabs.every(isTab)) return false;
    for (const tab of tabs) if (tab.matches('button')) tab.setAttribute('aria-expanded', 'true'); // belongs to the text
    return true;
  };

  /** The week below "Open today 9:00 to 18:00". */
  const isWeek = (part: PageElement, box: PageElement): boolean => {
    const label = above(box);
    if (!label || !isLabel(label) || !listsHours(part) || listsHours(label)) return false;
    const [today] = HOURS.exec(label.textContent) ?? [];
    return today ? part.textContent.includes(today) : !below(box);
  };

  const opened = new Set<PageElement>();
  const labelled = new Map<PageElement, Labelled>();
  /** Takes the label above the part together with the boxes that show nothing else. */
  const addLabelled = (part: PageElement, box: PageElement): void => {
    const label = above(box);
    if (!label || part.matches(IN_LINE) || !isLabel(label)) return;
    const isLine = label.className || box.matches('li, tr'); // of a list that is filtered
    if (isLine && isAlike(label, box)) return;
    let [first, last] = [label, box];
    while (first !== body && !above(first) && !below(last)) first = last = last.parentElement;
    const parts = labelled.get(first)?.parts ?? [];
    parts.push(part);
    labelled.set(first, { asks: asks(label.textContent), parts, next: below(last) });
  };

  for (const part of hidden) {
    if (!hasContent(part) || isMostlyLinks(part, true)) continue;
    const box = boxOf(part);
    const isNamed = names.has(part.id) || part.matches('[role=tabpanel]');
    if (!isNamed && (TEMPLATE.test(part.textContent) || DIALOG.test(nameOf(part)))) continue;
    if (hasTab(part) || isNamed || isRest(part, box)) opened.add(part);
    else if (isMostlyLinks(part, false)) continue; // a menu
    else if (isOpener(above(box)) || isWeek(part, box)) opened.add(part);
    else addLabelled(part, box);
  }
  // A label stands in a row with others. Without questions or a long text, they may name products that can be "Sold out".
  const rows = new Map<PageElement, Labelled[]>();
  for (const [label, one] of labelled) {
    const row = rows.get(label) ?? [];
    row.push(one);
    rows.set(isAlike(label, one.next) ? one.next : label, row);
  }
  for (const row of new Set(rows.values())) {
    const parts = row.flatMap((one) => one.parts);
    const areQuestions = row.filter((one) => one.asks).length > row.length / 2; // unlike the title of one film
    if (row.length > 1 && (areQuestions || parts.some((part) => textLength(part) > LONGEST_MESSAGE)))
      for (const part of parts) opened.add(part);
  }
  return opened;
}

const hasContent = (part: PageElement) =>
  words(part.textContent) !== '' || part.querySelector('img') !== null;

/** The elements with something to see in them, which may be hidden as a whole. */
function findFilled(body: PageElement, isUnseen: (node: PageElement) => boolean): Set<PageElement> {
  const filled = new Set<PageElement>();
  for (const element of body.querySelectorAll('*')) {
    const hasText = Array.from<PageElement>(element.childNodes).some(
      (node) => node.nodeType === TEXT_NODE && LETTER.test(node.textContent),
    );
    if (!hasText && !element.matches(WITHOUT_TEXT)) continue;
    for (let box = element; box && !filled.has(box); box = isUnseen(box) ? null : box.parentElement)
      filled.add(box);
  }
  return filled;
}

/** Finds the nearest shown text or element on one side, and passes each node once: a page may have any number. */
function findNeighbours(side: Side, isShown: (node: PageElement) => boolean) {
  const found = new Map<PageElement, PageElement>();
  return (from?: PageElement): PageElement => {
    const passed = [from];
    let node = found.has(from) ? found.get(from) : from?.[side];
    while (node && !isShown(node)) {
      passed.push(node);
      node = found.has(node) ? found.get(node) : node[side];
    }
    for (const one of passed) found.set(one, node);
    return node;
  };
}

/** A button that says that it opens something, and no line that also has one, e.g. that of a menu. */
function isOpener(label: PageElement): boolean {
  const button = label?.matches?.('[aria-expanded]') ? label : label?.querySelector?.('[aria-expanded]');
  return button ? words(button.textContent) === words(label?.textContent ?? '') : false;
}

const listsHours = (element: PageElement): boolean =>
  element.tagName !== undefined &&
  itemsOf(element).filter(({ textContent }) => HOURS.test(textContent)).length > 2;

function itemsOf(row: PageElement): PageElement[] {
  let box = row;
  while (box.childElementCount === 1) box = box.firstElementChild;
  return [...box.children];
}

/** Of one kind, whatever else their classes say, e.g. that one is open. */
const isAlike = (a?: PageElement, b?: PageElement): boolean =>
  a?.tagName !== undefined &&
  a.tagName === b?.tagName &&
  (a.className === b.className || [...a.classList].some((name) => b.classList.contains(name)));

const asks = (text: string) => /[?？][^\p{L}\p{N}]*$/u.test(text);

/** The words in the attributes of buttons and tabs: some name a part by "aria-controls", others by "onclick". */
function findOpenedNames(body: PageElement, hidden: Set<PageElement>): Set<string> {
  const names = new Set<string>();
  for (const opener of body.querySelectorAll(OPENERS)) {
    if (hidden.has(opener)) continue;
    for (const attribute of opener
      .getAttributeNames()
      .filter((name: string) => /^(?:aria-controls|data-.+|href|on.+|rel)$/.test(name)))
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
