import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import type { Article, PageSource } from './article-worker';
import { scriptUrl } from './article-worker?worker-file';
import { fetchHtml } from './fetch-html';

const TIME_LIMIT_MS = 30_000;
const MOST_MEMORY_MB = 1000;

/** The article of a web page, also as Markdown. The guard is asked about every address on the way. */
export async function loadArticle(url: string, guard?: (address: string) => void): Promise<Article> {
  return readArticle({ html: await fetchHtml(url, { guard }), url });
}

/** Works through the page in a thread: a large one takes a second, and a malicious one may never end. */
async function readArticle(page: PageSource): Promise<Article> {
  const thread = new Worker(scriptUrl, {
    workerData: page,
    resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
  });
  const tooLong = AbortSignal.timeout(TIME_LIMIT_MS);
  try {
    const [article] = await once(thread, 'message', { signal: tooLong });
    return article;
  } catch (error) {
    throw tooLong.aborted ? new Error('The page takes too long to read') : error;
  } finally {
    void thread.terminate();
  }
}
