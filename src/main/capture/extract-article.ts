import { Readability } from '@mozilla/readability';

import { startOf } from '../../shared/cut-text';
import { estimateTokens } from '../../shared/tokens';
import { withoutUnseen } from './build-page';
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
/** In the header of an article, a longer list is a menu, e.g. that of its languages. */
const MOST_AUTHORS = 10;
const START_PAGE = /^\w+:\/\/[^/]+\/$/;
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
    const parts = whole.querySelectorAll('*');
    for (const [index, part] of page.body.querySelectorAll('*').entries()) part.setAttribute(PLACE, index);
    const article = new Readability(page, {
      serializer: (element) => element as unknown as PageElement,
    }).parse();
    if (!article?.content || !article.textContent?.trim()) return null;

    const text = Array.from<PageElement>(article.content.querySelectorAll(`[${PLACE}]`)).map(
      (part): PageElement => parts[part.getAttribute(PLACE)],
    );
    const isLong = estimateTokens(words(article.textContent)) > LONG_TEXT;
    const main = findMarkedPart(whole) ?? (isLong ? findBoxAround(text, findHeading(whole)) : whole);
    const rest = takeRest(whole, main, text);
    const title = withoutUnseen(article.title ?? '') || 'Untitled'; // may come from a script
    for (const heading of main.querySelectorAll('h1')) {
      if (title.includes(words(heading.textContent))) heading.remove(); // the note has it already
    }
    const restHtml = rest.map(({ innerHTML }) => `<div>${innerHTML}</div>`).join('');
    return { title, author: words(article.byline ?? '') || null, ...contentOf(main), restHtml, isUnfinished };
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

/** The smallest box around a long text, and around its heading, unless that adds much. The date often stands beside it. */
function findBoxAround(text: PageElement[], heading?: PageElement): PageElement {
  let box = text[0];
  while (!box.contains(text.at(-1))) box = box.parentElement;
  let outer = box;
  while (heading && !outer.contains(heading)) outer = outer.parentElement;
  return textLength(outer) < textLength(box) * 1.5 ? outer : box;
}

/** The heading of the text: one that links to the start page is the name of the site. */
const findHeading = (part: PageElement): PageElement =>
  [...part.querySelectorAll('h1'), ...part.querySelectorAll('h2, h3')].find(
    (heading) => !Array.from<PageElement>(heading.querySelectorAll('a')).some(leadsHome),
  );
const leadsHome = (link: PageElement): boolean => START_PAGE.test(link.getAttribute('href') ?? '');

/** What stands elsewhere, without lists of links. Only those beside a short text follow: they may be the news. */
function takeRest(whole: PageElement, main: PageElement, text: PageElement[]): PageElement[] {
  const start = takeStart(main, main === whole);
  for (const menu of main.querySelectorAll('header :is(div, ul)')) {
    const links = menu.querySelectorAll('a[href]').length;
    if (links > MOST_AUTHORS && isMostlyLinks(menu) && !menu.querySelector('h1')) menu.remove();
  }
  if (main === whole) {
    const lists = isMostlyLinks(whole) ? [] : takeLinkLists(whole, findContent(whole, text));
    return [start, ...lists].filter(textLength);
  }
  main.replaceWith(start);
  takeLinkLists(whole);
  return [whole].filter(textLength);
}

/** All from the heading to the end of the text, e.g. the times below each film, and the boxes around it. */
function findContent(whole: PageElement, text: PageElement[]): Set<PageElement> {
  const parts = Array.from<PageElement>(whole.querySelectorAll('*'));
  const first = findHeading(whole) ?? text[0];
  const content = new Set(parts.slice(parts.indexOf(first), parts.indexOf(text.at(-1)) + 1));
  for (let box = first; box; box = box.parentElement) content.add(box);
  return content;
}

/** Links to other pages, unlike phone numbers. */
function isMostlyLinks(part: PageElement): boolean {
  const links = Array.from<PageElement>(part.querySelectorAll('a[href^=http]'));
  return links.length > 2 && lengthOf(links) > textLength(part) / 2;
}

const lengthOf = (parts: PageElement[]): number => parts.reduce((sum, part) => sum + textLength(part), 0);

/**
 * Takes out the parts beside the text that are mostly links, with their headings. Inner ones come first: a footer keeps the
 * opening hours beside its links.
 */
function takeLinkLists(box: PageElement, kept = new Set<PageElement>()): PageElement[] {
  const lists: PageElement[] = [];
  for (const part of Array.from<PageElement>(box.querySelectorAll(GROUPS)).toReversed()) {
    if (kept.has(part) || !isMostlyLinks(part)) continue;
    const heading = part.previousElementSibling;
    if (heading?.matches('h2, h3, h4, h5, h6')) part.prepend(heading);
    part.remove();
    lists.unshift(part);
  }
  return lists;
}

/**
 * Takes out what stands before the heading, down to the last link to the start page: the logo, or the path to the article. On
 * a whole page any link there is one of a menu or a notice, except for a picture that opens larger. What stands before an
 * <h1> may be long, e.g. the menus of a shop; before a lesser heading it may be the text itself.
 */
function takeStart(main: PageElement, isPage: boolean): PageElement {
  const start = main.ownerDocument.createElement('div');
  const heading = findHeading(main);
  const parts = Array.from<PageElement>(main.querySelectorAll('*'));
  let end = parts
    .slice(0, Math.max(0, parts.indexOf(heading)))
    .findLast((part) => part.matches('a[href]') && (leadsHome(part) || (isPage && textLength(part) > 0)));
  if (!end) return start;
  while (!end.parentElement.contains(heading)) end = end.parentElement;
  const nodes = [end];
  for (let box = end; box !== main; box = box.parentElement) {
    for (let node = box.previousSibling; node; node = node.previousSibling) nodes.push(node);
  }
  if (heading.matches('h1') || lengthOf(nodes) < textLength(main) / 2)
    for (const node of nodes) start.prepend(node);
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

const contentOf = (part: PageElement) => {
  const text = part.textContent.trim();
  return {
    contentHtml: part.matches('body') ? part.innerHTML : part.outerHTML, // may be a <pre> or a list
    textContent: text,
    excerpt: excerptOf(text),
    wordCount: countAllWords(text),
  };
};
const excerptOf = (text: string) => startOf(text, EXCERPT_LENGTH).trim();
const countWords = (text: string) => text.match(/\S+/g)?.length ?? 0;
/** A Chinese character counts as a word. */
const countAllWords = (text: string) => (text.match(CJK)?.length ?? 0) + countWords(text.replace(CJK, ' '));
