import { isDatabaseDamage } from '../../../platform/threads';
import type { HybridHit } from '../../../shared/types/memory';
import { messageOf } from '../../../shared/values';
import { bumpRecall, getMemoryEntriesByIds, isIndexedBy, type MemoryDb } from '../store/memory-db';
import { ftsSearch, knnSearch } from '../store/vector-store';
import { DEFAULT_FUSE_OPTS, fuseAndRank, type FuseOpts, RECALL_SCORE } from './memory-search';
import { isTold } from './pinned-snapshot';

export interface SearchOptions extends Partial<Omit<FuseOpts, 'now'>> {
  /** Lines that the model gets anyway: the memories among them do not take the places of others. */
  told?: ReadonlySet<string>;
}

export interface Embedding {
  vector: Float32Array;
  /** The endpoint's name of the model. */
  model: string;
}

export interface SearchRequest {
  query: string;
  embedding?: Embedding;
  options?: SearchOptions;
}

export interface FoundMemories {
  hits: HybridHit[];
  /** Errors of one of the two searches, for the log. */
  problems: string[];
  /** Set when the stored vectors come from another model and could not be compared. */
  isOutdated: boolean;
}

/** Candidates of each search per wanted result, because the two rankings differ. */
const CANDIDATES_PER_RESULT = 4;

/**
 * Searches vectors and full text, and increments the recall counters. Everything runs on one connection, because a write
 * on another one clears the page cache, and the next search takes several times as long.
 */
export function searchStore(
  db: MemoryDb,
  query: string,
  embedding?: Embedding,
  { told = new Set(), ...opts }: SearchOptions = {},
): FoundMemories {
  const options = { ...DEFAULT_FUSE_OPTS, ...opts, now: Date.now() };
  const count = Math.max(1, Math.floor(CANDIDATES_PER_RESULT * options.maxResults) || 1);
  const problems: string[] = [];
  const attempt = <Found>(failure: string, search: () => Found[]): Found[] => {
    try {
      return search();
    } catch (error) {
      if (isDatabaseDamage(error)) throw error;
      problems.push(`${failure}: ${messageOf(error)}`);
      return [];
    }
  };
  const isOutdated = embedding !== undefined && !isIndexedBy(db, embedding.model);
  const vectors = attempt('vec 检索失败，降级仅 fts', () =>
    embedding && !isOutdated ? knnSearch(db, embedding.vector, count) : [],
  );
  const texts = attempt('fts 检索失败', () => ftsSearch(db, query, count));
  if (vectors.length + texts.length === 0) return { hits: [], problems, isOutdated };

  const ids = new Set([...vectors, ...texts].map(({ entryId }) => entryId));
  const entries = getMemoryEntriesByIds(db, [...ids]);
  const shown = new Map<string, string>(); // of memories that say the same, one is enough
  for (const { id, content, enabled } of entries.values()) if (enabled) shown.set(content, id);
  const isShown = ({ entryId }: { entryId: string }) =>
    shown.get(entries.get(entryId)?.content ?? '') === entryId;
  const lastRecalls = new Map(
    [...entries].map(([id, { last_recalled_at }]) => [id, { lastRecalledAt: last_recalled_at }]),
  );
  const everyHit = { ...options, minScore: -Infinity, maxResults: Infinity };
  const isNew = ({ entryId }: HybridHit) => {
    const entry = entries.get(entryId);
    return entry !== undefined && !isTold(entry, told);
  };
  const hits = selectHits(
    fuseAndRank(vectors.filter(isShown), texts.filter(isShown), lastRecalls, everyHit),
    options,
    isNew,
  );
  attempt('The recall counters could not be written', () => {
    const recalled = hits.filter(({ rawScore }) => rawScore >= RECALL_SCORE);
    if (recalled.length === 0) return [];
    db.transaction(() => recalled.forEach(({ entryId }) => bumpRecall(db, entryId, options.now))).immediate();
    return [];
  });
  return { hits, problems, isOutdated };
}

/**
 * Selects by the score before its decay, which only orders the hits: a memory that was of use a month ago must still be
 * found by its own words.
 */
function selectHits(
  hits: readonly HybridHit[],
  { minScore, maxResults }: FuseOpts,
  isNew: (hit: HybridHit) => boolean,
): HybridHit[] {
  const ranked = hits
    .filter(({ rawScore }) => rawScore >= minScore)
    .toSorted((a, b) => b.rawScore - a.rawScore);
  const best = new Set([...ranked.slice(0, maxResults), ...ranked.filter(isNew).slice(0, maxResults)]);
  return hits.filter((hit) => best.has(hit));
}
