import { startStopwatch } from '../../../shared/stopwatch';
import type { HybridHit, MemoryEntry, RecalledMemory } from '../../../shared/types/memory';
import { waitAtMost } from '../../../shared/wait-at-most';
import { log } from '../../logging/logger';
import {
  getMemoryEntriesByIds,
  getMemorySummaries,
  type MemoryDb,
  type MemorySummary,
} from '../store/memory-db';
import { resolveEmbeddingProvider } from './embedding-service';
import { selectWithinBudget, type BudgetedMemory } from './memory-budget';
import { embedQuery, updateIndex } from './memory-index';
import { isTold } from './pinned-snapshot';
import { runSearch } from './search-runner';
import type { Embedding, SearchOptions } from './search-store';

const logger = log.scope('memory');

/** How long a question waits for its vector, and how long after the endpoint was slower than that. */
const VECTOR_WAIT_MS = 2000;
const SLOW_VECTOR_WAIT_MS = 300;

/** The embedding model that did not answer in time. Its next vector that does sets it free. */
let slowModel: string | undefined;

/**
 * Searches by vector and full text. Increments the recall counters of the results. A signal is that of a question, which
 * must not wait long for its vector. It does not stop the request for the vector: a local server that is just loading its
 * model would never finish.
 */
export async function hybridSearch(
  db: MemoryDb,
  query: string,
  embeddingModelId: string | null,
  options?: SearchOptions,
  signal?: AbortSignal,
): Promise<HybridHit[]> {
  if (!query.trim()) return [];
  const limitMs = !signal ? Infinity : slowModel === embeddingModelId ? SLOW_VECTOR_WAIT_MS : VECTOR_WAIT_MS;
  const embedding = embeddingModelId ? await embed(query, embeddingModelId, limitMs) : undefined;
  signal?.throwIfAborted();
  const { hits, problems, isOutdated } = await runSearch(db, { query, embedding, options });
  for (const problem of problems) logger.warn(problem);
  if (isOutdated) void updateIndex();
  return hits;
}

async function embed(query: string, modelId: string, limitMs: number): Promise<Embedding | undefined> {
  try {
    const { model } = resolveEmbeddingProvider(modelId);
    const vector = await waitAtMost(
      { limitMs },
      noticeSlowness(modelId, embedQuery(query, modelId)),
      'The embedding',
    );
    return { model, vector: Float32Array.from(vector) };
  } catch (error) {
    logger.warn('vec 检索失败，降级仅 fts', error);
    return undefined;
  }
}

/** Goes on after the question has given up waiting, and so learns when the endpoint is quick again. */
async function noticeSlowness<Vector>(modelId: string, request: Promise<Vector>): Promise<Vector> {
  const timer = setTimeout(() => (slowModel = modelId), VECTOR_WAIT_MS);
  const elapsed = startStopwatch();
  try {
    const vector = await request;
    if (elapsed() < VECTOR_WAIT_MS && slowModel === modelId) slowModel = undefined;
    return vector;
  } finally {
    clearTimeout(timer);
  }
}

interface ProgressiveMemory extends BudgetedMemory {
  writtenAt: number;
}

/**
 * Selects the memories for a chat within the token budget, newest text first, with the summaries of their categories.
 * `told` are the lines that the model gets anyway.
 */
export function buildProgressiveRecall(
  db: MemoryDb,
  hits: readonly HybridHit[],
  budget: number,
  told: ReadonlySet<string> = new Set(),
): { summaries: MemorySummary[]; memories: ProgressiveMemory[] } {
  const found = withoutTold(readHits(db, hits), told);
  const writtenAt = new Map(found.map(({ entry }) => [entry.id, entry.content_updated_at]));
  const items = found.map(({ entry, score }) => ({
    entryId: entry.id,
    category: entry.category,
    score,
    content: entry.content,
    summary: entry.summary,
  }));
  const memories = selectWithinBudget(items, budget)
    .map((memory) => ({ ...memory, writtenAt: writtenAt.get(memory.entryId) ?? 0 }))
    .toSorted((a, b) => b.writtenAt - a.writtenAt);
  if (memories.length === 0) return { summaries: [], memories };
  /** Of each category, when its newest text was written, which an older summary may contradict. */
  const newest = new Map(memories.toReversed().map(({ category, writtenAt }) => [category, writtenAt]));
  const summaries = getMemorySummaries(db).filter(
    ({ category, updatedAt }) => updatedAt >= (newest.get(category) ?? Infinity),
  );
  return { summaries, memories };
}

/** Leaves out the categories of which the model gets nothing new. In the others, all days show which text is newer. */
function withoutTold(found: readonly FoundMemory[], told: ReadonlySet<string>): FoundMemory[] {
  const news = found.filter(({ entry }) => !isTold(entry, told));
  const categories = new Set(news.map(({ entry }) => entry.category));
  return found.filter(({ entry }) => categories.has(entry.category));
}

export const buildRecalledMemories = (db: MemoryDb, hits: readonly HybridHit[]): RecalledMemory[] =>
  readHits(db, hits).map(({ entry: { content, category }, score }) => ({ content, category, score }));

interface FoundMemory {
  entry: MemoryEntry;
  score: number;
}

function readHits(db: MemoryDb, hits: readonly HybridHit[]): FoundMemory[] {
  const entries = getMemoryEntriesByIds(
    db,
    hits.map(({ entryId }) => entryId),
  );
  return hits.flatMap(({ entryId, score }) => {
    const entry = entries.get(entryId);
    return entry?.enabled ? [{ entry, score }] : [];
  });
}
