import { estimateTokens } from '../../shared/tokens';
import { hasHeadlines, isMostlyLinks, listsFacts, PRICE } from './judge-links';
import { nameOf, type PageElement, rename, textLength, words } from './page-element';

/** The attribute is named after the element, because the extraction merges elements together with their attributes. */
const MARK = 'data-part-';

/** What may be a list of links. A single cell or line may be a link and belong to the text beside it. */
const GROUPS = 'aside, details, div, dl, footer, header, ol, p, section, table, ul';
const BLOCKS = `${GROUPS}, article, blockquote, figure, form, h1, h2, h3, h4, h5, h6, li, main, pre`;
const SILENT =
  'script, style, noscript, template, svg, nav:not(:has([role=tablist])), iframe, object, select, input, textarea, [role=navigation], [role=dialog], [role=alertdialog], [role=menu], [role=menubar], [role=search]';
/** The questions of a FAQ, and the names of tabs, are buttons that show a part of the page. */
const OPENING_BUTTON =
  '[aria-controls], [aria-expanded], [data-target], [data-bs-target], [role=tab], [class*=accordion], [class*=collaps], [class*=faq]';

/** The words that site builders join to those of `NOISE`: "post-share-buttons", but not "share-price" or "car-sharing". */
const JOINED =
  /^(?:area|article|banner|bar|block|blog|bottom|box|btn|button|card|container|content|entry|footer|form|group|header|icon|inner|item|link|list|media|module|news|page|panel|post|product|row|section|single|site|social|stor(?:y|ie)|top|widget|wrap|wrapper|[a-z]{1,2})s?$/i;
const NOISE =
  /^(?:ads?|advert\w*|related(?:posts)?|recommended|qrcode|share|sharing|sharedaddy|social|newsletter|popup|modal|breadcrumbs?|pagination)$/i;
const ASIDE =
  /\b(?:side-?bar|comments|disqus|widget-area)\b|(?:^|\s)(?:(?:site|page|main|global)-)?(?:header|footer)(?:\s|$)/i;
const NOTICE_NAME =
  /(?:cookies?|consent|gdpr|privacy)[- ]?(?:banner|bar|box|consent|dialog|law|manager|message|modal|notice|notification|overlay|popup|sdk)/i;
const NOTICE_TEXT = /cookie|privacy|datenschutz|隐私/i;
/** "Cookies" alone may be those of a bakery. */
const CONSENT = /accept|agree|allow|akzept|zustimm|einverstanden|接受|同意/i;
const TEXT_NODE = 3;
/** Tokens. A shorter text may be the preface of what people look for, e.g. a table of prices. */
const LONG_ARTICLE = 200;
const LONGEST_NOTICE = 1500;
const LONGEST_FORM = 200;
/** A shorter text may stand on a page twice: "from 9 to 18" is true for Tuesday and for Sunday. */
const SHORTEST_COPY = 25;

const isNamedLikeNoise = (names: string): boolean =>
  names.split(/\s+/).some((name) => {
    const parts = name.replace(/qr-code/i, 'qrcode').split(/-+/);
    return (
      parts.some((part) => NOISE.test(part)) && parts.every((part) => NOISE.test(part) || JOINED.test(part))
    );
  });

/** Marks all elements, so that those that the extraction leaves out can be told. Returns a copy of the whole page. */
export function markParts(body: PageElement): PageElement {
  // The extraction may keep requests for consent, and take a long one for the article.
  for (const dialog of body.querySelectorAll('dialog, [role=dialog], [role=alertdialog]')) {
    if (NOTICE_TEXT.test(dialog.textContent)) dialog.remove();
  }
  for (const part of body.querySelectorAll('[id], [class]')) {
    if (NOTICE_NAME.test(nameOf(part)) && isCookieNotice(part)) part.remove();
  }
  // The extraction would do the same, and lose the marks.
  for (const block of body.querySelectorAll('div')) {
    if (words(block.textContent) && !block.querySelector(BLOCKS)) rename(block, 'p');
  }
  for (const block of [body, ...body.querySelectorAll('div, section, main, article, td')]) wrapLines(block);
  let count = 0;
  for (const element of body.querySelectorAll('*')) element.setAttribute(`${MARK}${count++}`, '');
  return body.cloneNode(true) as PageElement;
}

/** Makes paragraphs of the text that stands between blocks, because only elements have marks. */
function wrapLines(block: PageElement): void {
  if (!block.querySelector(BLOCKS)) return;
  let line: PageElement[] = [];
  const wrap = () => {
    const [first] = line;
    if (first && line.some((node) => node.nodeType === TEXT_NODE && words(node.textContent))) {
      const paragraph = block.ownerDocument.createElement('p');
      first.before(paragraph);
      paragraph.append(...line);
    }
    line = [];
  };
  for (const node of Array.from<PageElement>(block.childNodes)) {
    const isInLine = node.nodeType === TEXT_NODE || !(node.matches?.(BLOCKS) || node.querySelector?.(BLOCKS));
    if (isInLine) line.push(node);
    else wrap();
  }
  wrap();
}

const marksOf = (element: PageElement): string[] =>
  element.getAttributeNames().filter((name: string) => name.startsWith(MARK));

const unmark = (element: PageElement): void => {
  for (const part of [element, ...element.querySelectorAll('*')]) {
    for (const name of marksOf(part)) part.removeAttribute(name);
  }
};

const placeOf = (mark: string): number => Number(mark.slice(MARK.length));

interface Range {
  first?: PageElement;
  last?: PageElement;
}

/**
 * The extraction keeps what looks like an article: long paragraphs. Prices, opening hours and ingredients do not. Puts back
 * into the article, at its place, what belongs to the main part of the page, and returns the HTML of what stands elsewhere,
 * e.g. in the footer. Menus, lists of links and cookie notices are left out.
 */
export function restoreParts(article: PageElement, whole: PageElement, title: string): string {
  const kept = new Map<string, PageElement>();
  for (const element of article.querySelectorAll('*')) {
    for (const mark of marksOf(element)) kept.set(mark, element);
  }
  const inArticle = (element: PageElement) => kept.get(marksOf(element)[0] ?? '');
  const keptInPart = new Set<PageElement>();
  for (const element of whole.querySelectorAll('*')) {
    if (!inArticle(element)) continue;
    for (let outer = element; outer && !keptInPart.has(outer); outer = outer.parentElement)
      keptInPart.add(outer);
  }
  for (const heading of whole.querySelectorAll('h1')) {
    if (!inArticle(heading) && title.includes(words(heading.textContent))) heading.remove();
  }
  const articleText = words(article.textContent);
  const isCopy = (text: string) => text.length >= SHORTEST_COPY && articleText.includes(text);
  const mainPart = findMainPart(whole, articleText.length);
  const elsewhere: string[] = [];
  const frames = findFrames(
    whole,
    (box) => keptInPart.has(box) && textLength(box) > articleText.length * 0.7,
  );
  /** A wrapper around the article may be named after the sidebar that it also contains. */
  const isAside = (element: PageElement) =>
    (!keptInPart.has(element) && frames.has(element.parentElement) && ASIDE.test(nameOf(element))) ||
    (mainPart === whole && element.matches('header, footer, aside'));

  const places = [...kept.keys()].map(placeOf);
  const [start, end] = [
    places.reduce((a, b) => Math.min(a, b), Infinity),
    places.reduce((a, b) => Math.max(a, b), 0),
  ];
  /** Menus and other headlines stand around an article. Prices and opening hours have hardly any links. */
  const isAround = (element: PageElement) => {
    const place = placeOf(marksOf(element)[0] ?? '');
    if (estimateTokens(articleText) <= LONG_ARTICLE || (place >= start && place <= end)) return false;
    return mainPart === whole
      ? element.querySelector('a[href]') !== null && !listsFacts(element)
      : hasHeadlines(element);
  };

  /** Returns which elements of the article come from within `parent`, so that its neighbours find their place. */
  const restore = (parent: PageElement, isParentMain: boolean): Range => {
    const range: Range = {};
    const waiting: PageElement[] = []; // for the first element that is in the article
    for (const element of Array.from<PageElement>(parent.children)) {
      const isMain = element === mainPart || (isParentMain && !isAside(element));
      if (keptInPart.has(element)) {
        const twin = inArticle(element);
        const inner = restore(element, isMain);
        const outermost = (end: PageElement) => (!end || twin?.contains(end) ? twin : end);
        if (!range.first) {
          range.first = outermost(inner.first);
          range.first.before(...waiting);
          range.first = waiting[0] ?? range.first;
        }
        range.last = outermost(inner.last);
        continue;
      }
      const isHere = isMain && !isAround(element);
      if (!tidy(element, isMain) || isCopy(words(element.textContent))) continue;
      if (!isHere) elsewhere.push(element.outerHTML);
      else if (range.last) {
        range.last.after(element);
        range.last = element;
      } else waiting.push(element);
    }
    if (!range.first) inArticle(parent)?.append(...waiting);
    return range;
  };
  restore(whole, mainPart === whole);
  unmark(article);
  // The extraction makes paragraphs of links that hold headings. No parser would read them back.
  for (const paragraph of article.querySelectorAll('p')) {
    if (paragraph.querySelector(BLOCKS)) rename(paragraph, 'div');
  }
  return elsewhere.join('\n');
}

/**
 * The boxes around the article, from the page inwards. What is named "header" there belongs to the page, elsewhere it is
 * the heading of a card or the like.
 */
function findFrames(whole: PageElement, holdsArticle: (box: PageElement) => boolean): Set<PageElement> {
  const frames = new Set<PageElement>();
  let frame: PageElement = whole;
  while (frame) {
    frames.add(frame);
    frame = Array.from<PageElement>(frame.children).find(holdsArticle);
  }
  return frames;
}

/** The article that holds most of the text, or else what the page itself marks as its main part. */
function findMainPart(whole: PageElement, articleLength: number): PageElement {
  const articles = Array.from<PageElement>(whole.querySelectorAll('article'));
  return (
    articles.find((element) => textLength(element) > articleLength / 2) ??
    whole.querySelector('main, [role=main]') ??
    whole
  );
}

/** Takes out of a part what says nothing, e.g. a menu. Returns whether any text is left. */
function tidy(part: PageElement, isMain: boolean): boolean {
  if (isNoise(part, isMain)) return false;
  for (const element of part.querySelectorAll('*')) if (isNoise(element, isMain)) element.remove();
  for (const button of part.querySelectorAll('button')) button.after(' ');
  for (const group of part.querySelectorAll(GROUPS)) {
    const isList = group.querySelectorAll('a[href]').length > 1 && !group.closest('td');
    if (isList && isMostlyLinks(group, isMain)) group.remove();
  }
  unmark(part);
  return words(part.textContent) !== '' && !isMostlyLinks(part, isMain);
}

function isNoise(element: PageElement, isMain: boolean): boolean {
  const name = nameOf(element);
  if (element.matches(SILENT) || isNamedLikeNoise(name)) return true;
  if (element.matches('button')) return !isMain || !element.matches(OPENING_BUTTON);
  if (element.matches('form')) return textLength(element) <= LONGEST_FORM && !PRICE.test(element.textContent);
  return isCookieNotice(element, name);
}

function isCookieNotice(element: PageElement, name = nameOf(element)): boolean {
  if (!element.matches(GROUPS) || element.textContent.length > LONGEST_NOTICE) return false;
  return NOTICE_NAME.test(name)
    ? NOTICE_TEXT.test(element.textContent)
    : element.querySelector('button') !== null &&
        /cookie/i.test(element.textContent) &&
        CONSENT.test(element.textContent);
}
