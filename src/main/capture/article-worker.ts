/*
 * Turns one page into an article on a worker thread: workerData brings the HTML and its address,
 * and a single message takes the result back.
 */
import { parentPort, workerData } from 'node:worker_threads';

import { extractArticle, type ExtractedArticle } from './extract-article';
import { htmlToMarkdown } from './html-to-markdown';

export interface PageSource {
  html: string;
  url: string;
}

export interface Article extends ExtractedArticle {
  markdown: string;
  /** What stands elsewhere on the page, as Markdown. */
  rest: string;
}

/**
 * The cast checks nothing at run time.
 */
const { html, url } = workerData as PageSource;
const article = extractArticle(html, url);
parentPort?.postMessage({
  ...article,
  markdown: htmlToMarkdown(article.contentHtml),
  rest: htmlToMarkdown(article.restHtml ?? ''),
} satisfies Article);
