import { Readability } from '@mozilla/readability';
import { parseHTML } from 'linkedom';

import { startOf } from '../../shared/cut-text';
import { feedToHtml, isFeed } from './read-feed';
import { markParts, type Page, type PageElement, rename, restoreParts } from './restore-parts';
import { simplifyTable } from './simplify-table';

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
}

const EXCERPT_LENGTH = 200;
const CJK = /[\u4e00-\u9fff\u3400-\u4dbf]/g;
const BOILERPLATE =
  'script, style, nav, footer, header, .sidebar, .advertisement, .ad, [class*=ad-], noscript';
const BLOCKS = 'p, div, li, dt, dd, td, th, h1, h2, h3, h4, h5, h6, blockquote, figcaption, pre, section, br';
const IN_LINE = 'a, b, label, small, span, strong, time';
/** No word goes on like this, unlike "<b>H</b>ello". */
const NEW_WORD = /\d[\p{L}\p{N}$€£¥]|\p{L}\d|\p{Ll}\p{Lu}/u;
const CONTENT_SELECTORS = [
  'article',
  'main',
  '[role=main]',
  '.post-content, .entry-content, .content',
  'body',
];

/** Where pages keep the address of an image that a script shows when somebody scrolls to it. */
const LAZY_SOURCES = ['data-src', 'data-original', 'data-actualsrc', 'data-lazy-src'];

/** Some shops name a price only in the button or the list that orders something. */
const AMOUNT = /\d[.,]\d\d(?!\d)|(?:[$€£¥₹]|CHF|EUR|USD|GBP) ?\d|\d ?(?:[€元]|CHF|EUR|USD|GBP)/;

/** The extraction takes eight times as long for twice the depth. Hardly any page has more than 50 levels. */
const MAX_DEPTH = 200;

/** Menus and hints that only show on demand are shorter. */
const LONGEST_HIDDEN_PART = 300;

/** Falls back to selectors, at worst to the whole body. No script of the page runs, and nothing else is loaded. */
export const extractArticle = (html: string, url: string): ExtractedArticle =>
  isFeed(html)
    ? extractWhole(feedToHtml(html), url)
    : (extractWithReadability(html, url) ?? extractWithSelectors(html, url));

function extractWhole(html: string, url: string): ExtractedArticle {
  const { title, body } = parsePage(html, url);
  const textContent = body.textContent.trim();
  return {
    title: title || 'Untitled',
    author: null,
    contentHtml: body.innerHTML,
    textContent,
    excerpt: excerptOf(textContent),
    wordCount: countAllWords(textContent),
  };
}

export function extractWithReadability(html: string, url: string): ExtractedArticle | null {
  try {
    const page = parsePage(html, url);
    const whole = markParts(page.body);
    const article = new Readability(page, {
      keepClasses: true, // they name the languages of code
      serializer: (element) => element as unknown as PageElement,
    }).parse();
    if (!article?.content || !article.textContent?.trim()) return null;
    const { title, byline, content } = article;
    const restHtml = restoreParts(content, whole, title ?? '');
    const { textContent } = content;
    return {
      title: title || 'Untitled',
      author: byline || null,
      contentHtml: content.innerHTML,
      restHtml,
      textContent,
      excerpt: excerptOf(textContent),
      wordCount: countAllWords(textContent),
    };
  } catch {
    return null;
  }
}

export function extractWithSelectors(html: string, url: string): ExtractedArticle {
  const page = parsePage(html, url);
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
  };
}

const excerptOf = (text: string) => startOf(text, EXCERPT_LENGTH).trim();
const countWords = (text: string) => text.match(/\S+/g)?.length ?? 0;
/** A Chinese character counts as a word. */
const countAllWords = (text: string) => (text.match(CJK)?.length ?? 0) + countWords(text.replace(CJK, ' '));

/** Makes the URLs of links and images absolute, because they are opened from a note, not from their site. */
function parsePage(html: string, url: string): Page {
  // The parser adds no missing <html>, <head> and <body>, which HTML leaves to the browser.
  const isWhole = ['html', 'head', 'body'].every((tag) => new RegExp(`<${tag}[\\s>]`, 'i').test(html));
  const content = isWhole ? '' : html.replace(/<\/?(?:html|head|body)(?:\s[^>]*)?>/gi, '');
  const { document } = parseHTML(isWhole ? html : `<html><body>${content}</body></html>`);
  document.title ||= document.querySelector('title:not(svg *)')?.textContent ?? ''; // the page may have no <head>
  for (const title of document.querySelectorAll('body title')) title.remove(); // no visible text
  showWhatScriptsWouldShow(document);
  for (const button of document.querySelectorAll('pre button')) button.remove(); // it copies the code
  document.querySelectorAll('table').forEach(simplifyTable);
  const base = absolute(document.querySelector('base[href]')?.getAttribute('href') ?? '', url);
  for (const [selector, attribute] of [
    ['a[href]', 'href'],
    ['img[src]', 'src'],
  ] as const) {
    for (const element of document.querySelectorAll(selector)) {
      const address = element.getAttribute(attribute) ?? '';
      if (!address.startsWith('#')) element.setAttribute(attribute, absolute(address, base));
    }
  }
  // Without white space between them, the text content would glue the words of neighbouring blocks together.
  for (const block of document.querySelectorAll(BLOCKS)) {
    if (!block.nextSibling?.textContent?.startsWith('\n')) block.after('\n'); // in code a second one would show
  }
  for (const line of document.querySelectorAll('pre div')) {
    if (/[^\n]$/.test(line.previousSibling?.textContent ?? '')) line.before('\n');
  }
  separateWords(document.body);
  limitDepth(document.body);
  return document;
}

/** Puts a blank between parts that only the styles of the page keep apart: "Room 12" and "140.00", or sizes to choose from. */
function separateWords(body: PageElement): void {
  for (const part of body.querySelectorAll(IN_LINE)) {
    const before = part.previousSibling;
    const edge = before?.matches?.(IN_LINE)
      ? before.textContent.slice(-1) + part.textContent.slice(0, 1)
      : '';
    if ((part.matches('label') || NEW_WORD.test(edge)) && !part.closest('pre, code')) part.before(' ');
  }
}

/** Keeps the content of boxes that are nested too deeply, but not the boxes. */
function limitDepth(body: PageElement): void {
  const depths = new Map([[body, 0]]);
  for (const element of body.querySelectorAll('*')) {
    const depth = (depths.get(element.parentElement) ?? 0) + 1;
    if (depth > MAX_DEPTH && element.matches('div, span')) element.replaceWith(...element.childNodes);
    else depths.set(element, depth);
  }
}

function showWhatScriptsWouldShow(document: Page): void {
  for (const image of document.querySelectorAll('img')) {
    const [first = ''] = (image.getAttribute('srcset') ?? '').trim().split(/\s/);
    const source = LAZY_SOURCES.map((name) => image.getAttribute(name)).find((value) =>
      /[./]/.test(value ?? ''),
    );
    if (source || (first && !image.getAttribute('src'))) image.setAttribute('src', source ?? first);
    for (const name of LAZY_SOURCES) image.removeAttribute(name); // the extraction would copy them once more, as they are
  }
  for (const field of document.querySelectorAll('button, select')) {
    if (!AMOUNT.test(field.textContent)) continue;
    for (const option of field.querySelectorAll('option')) rename(option, 'li');
    rename(field, field.matches('select') ? 'ul' : 'span');
  }
  // Some sites hide the whole article until it is laid out.
  for (const element of document.querySelectorAll('[style*="visibility"]')) {
    if (element.textContent.length > LONGEST_HIDDEN_PART) element.removeAttribute('style');
  }
}

const absolute = (address: string, base: string): string =>
  URL.canParse(address, base) ? new URL(address, base).href : address;
