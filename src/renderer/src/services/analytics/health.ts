/*
 * Gathers what the health part of the dashboard shows: a score, note lengths, link density by
 * folder, the age of tags and a list of orphans. `fetchHealthData` starts the four queries
 * together and computes the score from metrics that the caller has already fetched. Each query
 * takes its WHERE clause and parameters from the same filters, and a failed one gives an empty
 * list, as `dbQuery` catches the error.
 */
import { IS_ORPHAN } from '../../../../shared/link-queries';
import { roundHalfUp } from '../../lib/round';
import { queryRows } from './db-query';
import { type AnalyticsFilters, buildWhereClause, buildWhereClauseWith } from './filters';
import { computeHealthScore, type VaultMetrics } from './metrics';

/**
 * A band without notes is missing from the histogram instead of having a count of 0.
 */
export interface LengthBandCount {
  /** Words, as in "100-500". */
  range: string;
  count: number;
}

export interface FolderLinkDensity {
  folder: string;
  /** Links per note. */
  density: number;
}

export interface TagAge {
  tag: string;
  /**
   * Notes within the filter that carry the tag.
   */
  count: number;
  /** Days since its notes were changed. */
  avgFreshnessDays: number;
}

export interface OrphanNote {
  path: string;
  name: string;
  folder: string;
  wordCount: number;
  createdAt: string;
}

export interface HealthData {
  healthScore: number;
  wordCountHistogram: LengthBandCount[];
  linkDensityByFolder: FolderLinkDensity[];
  tagHealth: TagAge[];
  orphanNotes: OrphanNote[];
}

export async function fetchHealthData(filters: AnalyticsFilters, metrics: VaultMetrics): Promise<HealthData> {
  const [wordCountHistogram, linkDensityByFolder, tagHealth, orphanNotes] = await Promise.all([
    fetchWordCountHistogram(filters),
    fetchLinkDensityByFolder(filters),
    fetchTagHealth(filters),
    fetchOrphanNotes(filters),
  ]);
  const healthScore = computeHealthScore(metrics);
  return { healthScore, wordCountHistogram, linkDensityByFolder, tagHealth, orphanNotes };
}

export async function fetchWordCountHistogram(filters: AnalyticsFilters): Promise<LengthBandCount[]> {
  const { where, params } = buildWhereClause(filters);
  // The first matching band wins, so a note of exactly 100 words falls into "100-500". Sorting by
  // the smallest word count keeps the bands in order of length; by their text, "500-1K" would come
  // after "3K+".
  const rows = await queryRows(
    `SELECT CASE WHEN word_count < 100 THEN '0-100' WHEN word_count < 500 THEN '100-500'
       WHEN word_count < 1000 THEN '500-1K' WHEN word_count < 3000 THEN '1K-3K' ELSE '3K+' END AS band,
       COUNT(*) AS notes
     FROM notes ${where} GROUP BY band ORDER BY MIN(word_count)`,
    params,
  );
  return rows.map((row) => ({ range: row.text('band'), count: row.number('notes') }));
}

/** The 15 folders whose notes have the fewest links. */
export async function fetchLinkDensityByFolder(filters: AnalyticsFilters): Promise<FolderLinkDensity[]> {
  const { where, params } = buildWhereClause(filters);
  // Folders with fewer than three notes are left out, so one or two notes can't put a folder on
  // the list. Densities are rounded only after the sorting.
  const rows = await queryRows(
    `SELECT folder, AVG(outlink_count) AS density FROM notes ${where}
     GROUP BY folder HAVING COUNT(*) >= 3 ORDER BY density LIMIT 15`,
    params,
  );
  return rows.map((row) => ({ folder: row.text('folder'), density: roundHalfUp(row.number('density'), 2) }));
}

/** How old the notes of the 30 most used tags are. */
export async function fetchTagHealth(filters: AnalyticsFilters): Promise<TagAge[]> {
  const { where, params } = buildWhereClause(filters);
  // The join yields one row for each tag of a note. A tag filter chooses notes, not rows, so the
  // other tags of the chosen notes are listed as well. `notes` must keep its name here, because
  // the filter refers to `notes.path`.
  const rows = await queryRows(
    `SELECT tag, COUNT(*) AS uses, AVG(julianday('now', 'localtime') - julianday(modified_at)) AS days
     FROM notes JOIN note_tags ON note_tags.path = notes.path ${where}
     GROUP BY tag HAVING COUNT(*) >= 2 ORDER BY uses DESC LIMIT 30`,
    params,
  );
  return rows.map((row) => ({
    tag: row.text('tag'),
    count: row.number('uses'),
    avgFreshnessDays: roundHalfUp(row.number('days')),
  }));
}

/** The 20 newest notes without a link from or to them. */
export async function fetchOrphanNotes(filters: AnalyticsFilters): Promise<OrphanNote[]> {
  // The same condition gives the orphan rate in the metrics, which counts all orphans, while this
  // list stops at 20.
  const { where, params } = buildWhereClauseWith(IS_ORPHAN, filters);
  const rows = await queryRows(
    `SELECT path, name, folder, word_count, created_at FROM notes ${where}
     ORDER BY created_at DESC LIMIT 20`,
    params,
  );
  return rows.map((row) => ({
    path: row.text('path'),
    name: row.text('name'),
    folder: row.text('folder'),
    wordCount: row.number('word_count'),
    createdAt: row.text('created_at'),
  }));
}
