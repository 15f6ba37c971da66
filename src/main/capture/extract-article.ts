import { Readability } from '@mozilla/readability';

import { startOf } from '../../shared/cut-text';
import { estimateTokens } from '../../shared/tokens';
import { isFeed } from './is-feed';
import { type PageElement, textLength, words } from './page-element';
import { awaitsScripts, parsePage } from './parse-page';
import { feedToHtml } from './read-feed';

/** The main content of a web page, without navigation, advertisements and the like. */
export interface ExtractedArticle {
  title: string;
  author: string | null;
  contentHtml: string;
  /** What stands elsewhere on the page, e.g. the opening hours in its footer. */
  restHtml?: string;
  textContent: string;
  excerpt: string;
  wordCount: number;
  /** The scripts of the page have yet to fill it. */
  isUnfinished?: boolean;
}

const EXCERPT_LENGTH = 200;
const CJK = /[\u4e00-\u9fff\u3400-\u4dbf]/g;
const BOILERPLATE =
  'script, style, nav, footer, header, .sidebar, .advertisement, .ad, [class*=ad-], noscript';
const CONTENT_SELECTORS = [
  'article',
  'main',
  '[role=main]',
  '.post-content, .entry-content, .content',
  'body',
];

/** The number of an element on the page, which Readability may build anew. */
const PLACE = 'data-place';
/** Tokens. A shorter text may be the preface of what people look for, e.g. a table of prices. */
const LONG_TEXT = 600;
const GROUPS = 'aside, div, dl, footer, header, ol, p, section, table, ul';

/** Falls back to selectors, at worst to the whole body. No script of the page runs, and nothing else is loaded. */
export const extractArticle = (html: string, url: string): ExtractedArticle =>
  isFeed(html)
    ? extractWhole(feedToHtml(html), url)
    : (extractWithReadability(html, url) ?? extractWithSelectors(html, url));

function extractWhole(html: string, url: string): ExtractedArticle {
  const { title, body } = parsePage(html, url);
  return { title: title || 'Untitled', author: null, ...contentOf(body) };
}

/** Keeps the main part of the page whole: Readability alone would leave out prices, dates and opening hours. */
export function extractWithReadability(html: string, url: string): ExtractedArticle | null {
  try {
    const page = parsePage(html, url);
    const isUnfinished = awaitsScripts(page);
    const whole = page.body.cloneNode(true) as PageElement;
    for (const [index, part] of page.body.querySelectorAll('*').entries()) part.setAttribute(PLACE, index);
    const found = new Readability(page, {
      serializer: (element) => element as unknown as PageElement,
    }).parse();
    if (!found?.content || !found.textContent?.trim()) return null;

    const title = found.title || 'Untitled';
    const main = findMarkedPart(whole) ?? findBoxAround(found.content, whole);
    if (main !== whole) main.remove();
    const lists = main === whole && isMostlyLinks(whole) ? [] : takeLinkLists(whole);
    const rest = (main === whole ? [takeStart(whole), ...lists] : [whole]).filter(textLength);
    for (const heading of main.querySelectorAll('h1')) {
      if (title.includes(words(heading.textContent))) heading.remove(); // the note has it already
    }
    const restHtml = rest.map(({ innerHTML }) => `<div>${innerHTML}</div>`).join('');
    return { title, author: found.byline || null, ...contentOf(main), restHtml, isUnfinished };
  } catch {
    return null;
  }
}

/** What the page marks as its main part: in it the article with the heading, if that holds most of the text. */
function findMarkedPart(whole: PageElement): PageElement {
  const hasText = (part: PageElement) =>
    words(part.textContent) !== words(part.querySelector('h1')?.textContent ?? '');
  const main = Array.from<PageElement>(whole.querySelectorAll('main, [role=main]')).find(hasText);
  const box = main ?? whole;
  const length = textLength(box);
  const hasHeading = (part: PageElement) => part.querySelector('h1') !== null;
  return (
    Array.from<PageElement>(box.querySelectorAll('article')).find(
      (article) => textLength(article) > length / 2 && (hasHeading(article) || !hasHeading(box)),
    ) ?? main
  );
}

/** The smallest box around a long text, or else the whole page. */
function findBoxAround(text: PageElement, whole: PageElement): PageElement {
  if (estimateTokens(words(text.textContent)) <= LONG_TEXT) return whole;
  const parts = whole.querySelectorAll('*');
  const found = [...text.querySelectorAll(`[${PLACE}]`)];
  const [first, last] = [found[0], found.at(-1)].map((part) => parts[part.getAttribute(PLACE)]);
  let box = first;
  while (!box.contains(last)) box = box.parentElement;
  return box;
}

/** Links to other pages, unlike phone numbers. */
function isMostlyLinks(part: PageElement): boolean {
  const links = Array.from<PageElement>(part.querySelectorAll('a[href^=http]')).map(textLength);
  return links.length > 2 && links.reduce((a, b) => a + b) > textLength(part) / 2;
}

/**
 * Takes out the parts that are mostly links, with their headings. Inner ones come first: a footer keeps the opening hours
 * beside its links.
 */
function takeLinkLists(box: PageElement): PageElement[] {
  const lists: PageElement[] = [];
  for (const part of Array.from<PageElement>(box.querySelectorAll(GROUPS)).toReversed()) {
    if (!isMostlyLinks(part)) continue;
    const heading = part.previousElementSibling;
    if (heading?.matches('h2, h3, h4, h5, h6')) part.prepend(heading);
    part.remove();
    lists.unshift(part);
  }
  return lists;
}

/**
 * Takes out what stands before the article, but no pictures. The article begins with the smallest box around the heading that
 * holds a third of the text.
 */
function takeStart(whole: PageElement): PageElement {
  const start = whole.ownerDocument.createElement('div');
  const isPicture = (node: PageElement) =>
    !words(node.textContent) && (node.matches?.('img') || node.querySelector?.('img:not(a img)'));
  const length = textLength(whole);
  let box = whole.querySelector('h1') ?? whole;
  while (box !== whole && textLength(box) < length / 3) box = box.parentElement;
  for (; box !== whole; box = box.parentElement) {
    const before = Array.from<PageElement>(box.parentElement.childNodes);
    for (const node of before.slice(0, before.indexOf(box))) if (!isPicture(node)) start.append(node);
  }
  return start;
}

export function extractWithSelectors(html: string, url: string): ExtractedArticle {
  const page = parsePage(html, url);
  const isUnfinished = awaitsScripts(page);
  for (const element of page.querySelectorAll(BOILERPLATE)) element.remove();
  const meta = (selector: string) => page.querySelector(selector)?.getAttribute('content');
  const text = (selector: string) => page.querySelector(selector)?.textContent?.trim();

  const found = CONTENT_SELECTORS.map((selector) => [...page.querySelectorAll(selector)]);
  const elements = found.find(({ length }) => length > 0) ?? [];
  const textContent = elements
    .map((element) => element.textContent)
    .join('')
    .trim();
  return {
    title: meta('meta[property="og:title"]') || text('h1') || text('title') || 'Untitled',
    author: meta('meta[name=author]') || null,
    contentHtml: elements[0]?.innerHTML ?? '',
    textContent,
    excerpt: excerptOf(textContent),
    wordCount: countWords(textContent),
    isUnfinished,
  };
}

const contentOf = ({ innerHTML, textContent }: PageElement) => {
  const text = textContent.trim();
  return {
    contentHtml: innerHTML,
    textContent: text,
    excerpt: excerptOf(text),
    wordCount: countAllWords(text),
  };
};
const excerptOf = (text: string) => startOf(text, EXCERPT_LENGTH).trim();
const countWords = (text: string) => text.match(/\S+/g)?.length ?? 0;
/** A Chinese character counts as a word. */
const countAllWords = (text: string) => (text.match(CJK)?.length ?? 0) + countWords(text.replace(CJK, ' '));
