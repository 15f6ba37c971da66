/*
 * Searches the stored memories for a text by vector and by words at once, fuses both candidate
 * lists into one ranking and marks the hits as recalled. A search that fails is logged and yields
 * an empty list, so the other one can still answer alone. The hits carry ids and scores but no
 * text, so the two builders load the entries again before they shape their output.
 */
import type { HybridHit, RecalledMemory } from '../../shared/types/memory';
import { log } from '../logging/logger';
import { resolveEmbeddingProvider } from './embedding-service';
import { selectWithinBudget, type BudgetedMemory } from './memory-budget';
import {
  bumpRecall,
  getMemoryEntriesByIds,
  getMemorySummaries,
  type MemoryDb,
  type MemorySummary,
} from './memory-db';
import { embedQuery, updateIndex } from './memory-index';
import { DEFAULT_FUSE_OPTS, fuseAndRank, type FuseOpts } from './memory-search';
import { memoryThread } from './memory-thread';
import type { TextCandidate, VectorCandidate } from './vector-store';

/** Each of the two searches looks for this many times the wanted results, because their ranks differ. */
const CANDIDATES_PER_RESULT = 4;

const logger = log.scope('memory');

/** Finds the memories that fit a text, by meaning and by words. All that it returns count as recalled. */
export async function hybridSearch(
  db: MemoryDb,
  query: string,
  embeddingModelId: string | null,
  opts: Partial<Omit<FuseOpts, 'now'>> = {},
  signal?: AbortSignal,
): Promise<HybridHit[]> {
  if (!query.trim()) return [];
  // `now` comes last, so that one moment serves both the ranking and the recall time written
  // afterwards.
  const options = { ...DEFAULT_FUSE_OPTS, ...opts, now: Date.now() };
  // With `maxResults` of 6 this asks for 24 candidates. Zero, a negative number or NaN ends up as
  // 1.
  const count = Math.max(1, Math.floor(CANDIDATES_PER_RESULT * options.maxResults) || 1);
  const [vectors, texts] = await Promise.all([
    embeddingModelId ? findByVector(db, query, embeddingModelId, count, signal) : [],
    findByText(db, query, count),
  ]);
  // An abort during the embedding is swallowed by `findByVector`, so it has to surface here,
  // before any recall is counted.
  signal?.throwIfAborted();
  if (vectors.length + texts.length === 0) return [];

  const ids = new Set([...vectors, ...texts].map(({ entryId }) => entryId));
  const entries = getMemoryEntriesByIds(db, [...ids]);
  // Disabled memories leave before the ranking, so that they take none of its places. An id
  // without an entry passes here, but `readHits` drops it later.
  const isEnabled = ({ entryId }: { entryId: string }) => entries.get(entryId)?.enabled !== false;
  const lastRecalls = new Map(
    [...entries].map(([id, { last_recalled_at }]) => [id, { lastRecalledAt: last_recalled_at }]),
  );
  const hits = fuseAndRank(vectors.filter(isEnabled), texts.filter(isEnabled), lastRecalls, options);
  countAsRecalled(db, hits, options.now);
  return hits;
}

async function findByVector(
  db: MemoryDb,
  query: string,
  modelId: string,
  count: number,
  signal?: AbortSignal,
): Promise<VectorCandidate[]> {
  try {
    const { model } = resolveEmbeddingProvider(modelId);
    const vector = Float32Array.from(await embedQuery(query, modelId, signal));
    const found = await memoryThread(db)('findByVector', vector, model, count);
    // An empty array is truthy, so finding nothing starts no update.
    if (!found) void updateIndex(); // its vectors come from another model
    return found ?? [];
  } catch (error) {
    logger.warn('vec 检索失败，降级仅 fts', error);
    return [];
  }
}

async function findByText(db: MemoryDb, query: string, count: number): Promise<TextCandidate[]> {
  try {
    return await memoryThread(db)('findByText', query, count);
  } catch (error) {
    logger.warn('fts 检索失败', error);
    return [];
  }
}

/** Without waiting for the disk: losing a count in a power cut does no harm. */
function countAsRecalled(db: MemoryDb, hits: readonly HybridHit[], now: number): void {
  // SQLite cannot change this setting inside a transaction, so it is switched before the
  // transaction begins and restored after its end, even when a write throws.
  db.pragma('synchronous = NORMAL');
  try {
    db.transaction(() => {
      for (const { entryId } of hits) bumpRecall(db, entryId, now);
    }).immediate();
  } finally {
    db.pragma('synchronous = FULL');
  }
}

/** What a chat gets of the hits: as many as its budget allows, with the summaries of their categories. */
export function buildProgressiveRecall(
  db: MemoryDb,
  hits: readonly HybridHit[],
  budget: number,
): { summaries: MemorySummary[]; memories: BudgetedMemory[] } {
  const items = readHits(db, hits).map(({ entry, score }) => ({
    entryId: entry.id,
    category: entry.category,
    score,
    content: entry.content,
    summary: entry.summary,
  }));
  const memories = selectWithinBudget(items, budget);
  if (memories.length === 0) return { summaries: [], memories };
  // Taken from the selected memories, not from all hits: a category whose memories exceeded the
  // budget brings no summary.
  const categories = new Set(memories.map(({ category }) => category));
  const summaries = getMemorySummaries(db).filter(({ category }) => categories.has(category));
  return { summaries, memories };
}

export const buildRecalledMemories = (db: MemoryDb, hits: readonly HybridHit[]): RecalledMemory[] =>
  readHits(db, hits).map(({ entry: { content, category }, score }) => ({ content, category, score }));

function readHits(db: MemoryDb, hits: readonly HybridHit[]) {
  const entries = getMemoryEntriesByIds(
    db,
    hits.map(({ entryId }) => entryId),
  );
  // Keeps the order of the hits, and drops those whose memory was deleted or disabled since the
  // search.
  return hits.flatMap(({ entryId, score }) => {
    const entry = entries.get(entryId);
    return entry?.enabled ? [{ entry, score }] : [];
  });
}
