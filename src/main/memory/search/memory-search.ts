import type { HybridHit } from '../../../shared/types/memory';
import type { TextCandidate, VectorCandidate } from '../store/vector-store';

export interface FuseOpts {
  vectorWeight: number;
  textWeight: number;
  minScore: number;
  maxResults: number;
  /** Days after the last recall until the score is halved. */
  recencyHalfLifeDays: number;
  now: number;
}

export const DEFAULT_FUSE_OPTS: Omit<FuseOpts, 'now'> = {
  vectorWeight: 0.7,
  textWeight: 0.3,
  minScore: 0.2,
  maxResults: 6,
  recencyHalfLifeDays: 30,
};
/** A weaker hit is told to the model, but does not count as a recall: a third of all memories would soon be pinned. */
export const RECALL_SCORE = 0.35;
export const MS_PER_DAY = 86_400_000;
/** Combines the results of both searches into one ranking, best first. */
export function fuseAndRank(
  vecHits: readonly VectorCandidate[],
  bm25Hits: readonly TextCandidate[],
  entryMeta: ReadonlyMap<string, { lastRecalledAt: number | null }>,
  opts: FuseOpts,
): HybridHit[] {
  const distances = new Map(vecHits.map(({ entryId, distance }) => [entryId, distance]));
  const textScores = new Map(bm25Hits.map(({ entryId, score }) => [entryId, score]));
  const best = Math.min(...textScores.values());
  const worst = Math.max(...textScores.values());

  const hits = [...new Set([...distances.keys(), ...textScores.keys()])].map((entryId): HybridHit => {
    const distance = distances.get(entryId);
    const bm25 = textScores.get(entryId);
    const vecScore = distance === undefined ? 0 : 1 - distance;
    const textScore = bm25 === undefined ? 0 : best === worst ? 1 : (worst - bm25) / (worst - best);
    const rawScore = opts.vectorWeight * vecScore + opts.textWeight * textScore;
    const lastRecalledAt = entryMeta.get(entryId)?.lastRecalledAt;
    const score = lastRecalledAt == null ? rawScore : rawScore * decay(lastRecalledAt, opts);
    return { entryId, score, rawScore, vecScore, textScore };
  });
  return hits
    .filter(({ score }) => score >= opts.minScore)
    .toSorted((a, b) => b.score - a.score)
    .slice(0, opts.maxResults);
}

const decay = (lastRecalledAt: number, { now, recencyHalfLifeDays }: FuseOpts): number =>
  0.5 ** ((now - lastRecalledAt) / (recencyHalfLifeDays * MS_PER_DAY));
