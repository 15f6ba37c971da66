import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import { FAILURES, errorOf } from '../../shared/failures';
import type { Article, PageSource } from './article-worker';
import { scriptUrl } from './article-worker?worker-file';
import { fetchHtmlWithHiddenWindow, fetchPage, type PageOptions } from './fetch-html';

const TIMEOUT_MS = 30_000;
const MAX_MEMORY_MB = 1000;

/** Fewer words than an article has, as on a page that is filled by its scripts. */
const FEW_WORDS = 50;

/**
 * Loads a web page and extracts its article, also as Markdown. A page with hardly any text is loaded again in a browser,
 * which runs its scripts, and the longer text counts.
 */
export async function loadArticle(url: string, options: PageOptions = {}): Promise<Article> {
  const { isFilled, ...page } = await fetchPage(url, options);
  const article = await readArticle(page);
  if (isFilled || article.wordCount >= FEW_WORDS) return article;
  const filled = await fetchHtmlWithHiddenWindow(url, options)
    .then((text) => readArticle({ html: text, url }))
    .catch(() => undefined);
  options.signal?.throwIfAborted();
  return filled && filled.wordCount > article.wordCount ? filled : article;
}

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
