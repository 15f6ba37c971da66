import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import { FAILURES, errorOf } from '../../shared/failures';
import { inWindowLanguage } from '../settings/window-language';
import type { Article, PageSource } from './article-worker';
import { scriptUrl } from './article-worker?worker-file';
import { fetchHtmlWithHiddenWindow, fetchPage, type PageOptions } from './fetch-html';

const TIMEOUT_MS = 30_000;
const MAX_MEMORY_MB = 1000;

/** Fewer words than an article has, as on a page that is filled by its scripts. */
const FEW_WORDS = 50;

/** A page with so many words has its article, whatever it still loads beside it. */
const MANY_WORDS = 400;

/**
 * Loads a web page and extracts its article, also as Markdown. A page with hardly any text, or one that its scripts have yet
 * to fill, is loaded again in a browser, which runs them.
 */
export async function loadArticle(url: string, options: PageOptions = {}): Promise<Article> {
  const { isFilled, ...page } = await fetchPage(url, options);
  const article = await readArticle(page);
  if (isFilled || (article.wordCount >= FEW_WORDS && !isUnfinished(article))) return article;
  const filled = await fetchHtmlWithHiddenWindow(url, options)
    .then((text) => readArticle({ html: text, url }))
    .catch(() => undefined);
  options.signal?.throwIfAborted();
  if (!filled) return isUnfinished(article) ? { ...article, markdown: withHint(article.markdown) } : article;
  const isBetter = isUnfinished(article) && !isUnfinished(filled) && filled.wordCount > 0;
  return isBetter || filled.wordCount > article.wordCount ? filled : article;
}

const isUnfinished = (article: Article): boolean =>
  article.isUnfinished === true && article.wordCount < MANY_WORDS;

const withHint = (markdown: string): string =>
  markdown &&
  `${inWindowLanguage({
    en: '*Scripts fill this page, and they could not run. Something may be missing.*',
    zh: '*此网页由脚本填充，而脚本未能运行，内容可能不完整。*',
  })}\n\n${markdown}`;

/** Parses the page in a worker thread with a timeout: a large one takes a second, and a malicious one may never end. */
async function readArticle(page: PageSource): Promise<Article> {
  const thread = new Worker(scriptUrl, {
    workerData: page,
    resourceLimits: { maxOldGenerationSizeMb: MAX_MEMORY_MB },
  });
  const timeout = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const [article] = await once(thread, 'message', { signal: timeout });
    return article;
  } catch (error) {
    throw timeout.aborted ? errorOf(FAILURES.pageTooSlow) : error;
  } finally {
    void thread.terminate();
  }
}
