/*
 * Computes the key figures of the notes within a filter, and a health score from them.
 * `fetchMetrics` sends its statements one after another, builds them from the same filter and
 * rounds the results at the end. `computeHealthScore` needs no database and works on those rounded
 * figures.
 */
import { BROKEN_LINKS, IS_ORPHAN } from '../../../../shared/link-queries';
import { roundHalfUp } from '../../lib/round';
import { queryTotals } from './db-query';
import { type AnalyticsFilters, buildWhereClause, buildWhereClauseWith } from './filters';

export interface VaultMetrics {
  totalNotes: number;
  totalWords: number;
  /** Bytes. */
  totalFileSize: number;
  /** Links per note. */
  linkDensity: number;
  /** New notes per week, in the last 30 days or in the seven of the filter. */
  updateFrequency: number;
  /** Percentage of notes without a link from or to them. */
  orphanRate: number;
  brokenLinkCount: number;
  /** Percentage of notes that nobody has changed for half a year. */
  staleRate: number;
  totalLinks: number;
  totalUniqueTags: number;
}

export async function fetchMetrics(filters: AnalyticsFilters): Promise<VaultMetrics> {
  const { where, params } = buildWhereClause(filters);
  // A comparison is 1 or 0 in SQLite, so its sum counts the stale notes. Over no rows the sums and
  // the average are NULL, which `number` reads as 0.
  const totals = await queryTotals(
    `SELECT COUNT(*) AS notes, SUM(word_count) AS words, SUM(file_size) AS bytes, AVG(outlink_count) AS density,
       SUM(modified_at < date('now', 'localtime', '-180 days')) AS stale
     FROM notes ${where}`,
    params,
  );
  // The condition must not contain a placeholder, since only the filter's parameters are passed.
  const countNotes = async (condition: string) => {
    const own = buildWhereClauseWith(condition, filters);
    return (await queryTotals(`SELECT COUNT(*) AS notes FROM notes ${own.where}`, own.params)).number(
      'notes',
    );
  };
  // This comes on top of the filter's own date range: with "7d" only seven days are left, hence
  // the division by 1 instead of 4 weeks below.
  const recent = await countNotes("created_at >= date('now', 'localtime', '-30 days')");
  const orphans = await countNotes(IS_ORPHAN);
  // A broken link counts if the note that contains it passes the filter.
  const broken = await queryTotals(
    `SELECT COUNT(*) AS broken FROM (${BROKEN_LINKS}) WHERE source IN (SELECT path FROM notes ${where})`,
    params,
  );
  const links = await queryTotals(`SELECT SUM(outlink_count) AS links FROM notes ${where}`, params);
  const tags = await queryTotals(
    where
      ? `SELECT COUNT(DISTINCT tag) AS tags FROM notes JOIN note_tags ON note_tags.path = notes.path ${where}`
      : 'SELECT COUNT(DISTINCT tag) AS tags FROM note_tags',
    params,
  );

  const totalNotes = totals.number('notes');
  // Without notes the rate is 0 and not NaN; 1 of 3 notes gives 33.3.
  const percentOfNotes = (count: number) => (totalNotes ? roundHalfUp((count / totalNotes) * 100, 1) : 0);
  return {
    totalNotes,
    totalWords: totals.number('words'),
    totalFileSize: totals.number('bytes'),
    linkDensity: roundHalfUp(totals.number('density'), 2),
    updateFrequency: roundHalfUp(recent / (filters.dateRange === '7d' ? 1 : 4), 1),
    orphanRate: percentOfNotes(orphans),
    brokenLinkCount: broken.number('broken'),
    staleRate: percentOfNotes(totals.number('stale')),
    totalLinks: links.number('links'),
    totalUniqueTags: tags.number('tags'),
  };
}

/** From 0 to 100: what is wrong with the vault costs points. */
export function computeHealthScore(metrics: VaultMetrics): number {
  const { orphanRate, brokenLinkCount, totalNotes, staleRate, linkDensity } = metrics;
  // Broken links are measured against notes and capped: 5 in 100 notes are 5 percent, 99 in 10
  // notes are 100. An empty vault divides by 1.
  const brokenPercent = Math.min(brokenLinkCount / Math.max(totalNotes, 1), 1) * 100;
  // Two links per note or more cost nothing; 1.5 gives 0.25, which is 5 points.
  const missingLinks = Math.max(0, (2 - linkDensity) / 2);
  // The largest deductions are 30, 20, 30 and 20, so together they use up exactly 100 points.
  const score = 100 - orphanRate * 0.3 - brokenPercent * 0.2 - staleRate * 0.3 - missingLinks * 20;
  return roundHalfUp(Math.min(100, Math.max(0, score)));
}
