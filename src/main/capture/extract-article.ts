import { Readability } from '@mozilla/readability';

import { startOf } from '../../shared/cut-text';
import { isFeed } from './is-feed';
import type { PageElement } from './page-element';
import { awaitsScripts, parsePage } from './parse-page';
import { feedToHtml } from './read-feed';
import { markParts, restoreParts } from './restore-parts';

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
    const isUnfinished = awaitsScripts(page);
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
      isUnfinished,
    };
  } catch {
    return null;
  }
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

const excerptOf = (text: string) => startOf(text, EXCERPT_LENGTH).trim();
const countWords = (text: string) => text.match(/\S+/g)?.length ?? 0;
/** A Chinese character counts as a word. */
const countAllWords = (text: string) => (text.match(CJK)?.length ?? 0) + countWords(text.replace(CJK, ' '));
