import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import type { Article, PageSource } from './article-worker';
import { scriptUrl } from './article-worker?worker-file';
import { fetchHtml } from './fetch-html';

const TIMEOUT_MS = 30_000;
const MAX_MEMORY_MB = 1000;

/** Loads a web page and extracts its article, also as Markdown. The guard checks every address, also of redirects. */
export async function loadArticle(url: string, guard?: (address: string) => void): Promise<Article> {
  return readArticle({ html: await fetchHtml(url, { guard }), url });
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
    throw timeout.aborted ? new Error('The page takes too long to read') : error;
  } finally {
    void thread.terminate();
  }
}
