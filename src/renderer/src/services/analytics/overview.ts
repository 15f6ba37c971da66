import { roundHalfUp } from '../../lib/round';
import { queryRows } from './db-query';
import { type AnalyticsFilters, buildWhereClause } from './filters';

/** More days than a vault can have; without a limit of its own a statement answers its first 200 rows only. */
export const ALL_DAYS = 'LIMIT 100000';

/** "2026-W52": a week is named after its Monday, or the one at New Year would have two names. */
export const WEEK_OF_CREATION = "strftime('%Y-W%W', created_at, 'weekday 0', '-6 days')";

export interface WeekOfNotes {
  /** As in "2026-W07". */
  week: string;
  notesCount: number;
  wordsCount: number;
}

export interface NamedCount {
  name: string;
  value: number;
}

/** A date ("2026-12-30") and how much of that day there is. */
export type DayCount = [date: string, count: number];

export interface TagShare {
  tag: string;
  count: number;
  /** The share of this tag and all before it. */
  cumulativePercent: number;
}

export interface WeekdayCount {
  /** 0 is Sunday. */
  dow: number;
  count: number;
  words: number;
}

export interface AgeBandCount {
  band: string;
  count: number;
}

/** The last 12 weeks in which notes were created. */
export async function fetchTrend(filters: AnalyticsFilters): Promise<WeekOfNotes[]> {
  const { where, params } = buildWhereClause(filters);
  const rows = await queryRows(
    `SELECT ${WEEK_OF_CREATION} AS week, COUNT(*) AS notes, SUM(word_count) AS words
     FROM notes ${where} GROUP BY week ORDER BY week DESC LIMIT 12`,
    params,
  );
  return rows.reverse().map((row) => ({
    week: row.text('week'),
    notesCount: row.number('notes'),
    wordsCount: row.number('words'),
  }));
}

/** Notes per folder. */
export async function fetchDistribution(filters: AnalyticsFilters): Promise<NamedCount[]> {
  const { where, params } = buildWhereClause(filters);
  const rows = await queryRows(
    `SELECT folder, COUNT(*) AS notes FROM notes ${where} GROUP BY folder ORDER BY notes DESC`,
    params,
  );
  return rows.map((row) => ({ name: row.text('folder'), value: row.number('notes') }));
}

export const fetchHeatmap = (filters: AnalyticsFilters) => fetchDays('COUNT(*)', filters);

export const fetchHeatmapWords = (filters: AnalyticsFilters) => fetchDays('SUM(word_count)', filters);

async function fetchDays(amount: string, filters: AnalyticsFilters): Promise<DayCount[]> {
  const { where, params } = buildWhereClause(filters);
  const rows = await queryRows(
    `SELECT created_at AS day, ${amount} AS amount FROM notes ${where} GROUP BY day ORDER BY day ${ALL_DAYS}`,
    params,
  );
  return rows.map((row) => [row.text('day'), row.number('amount')]);
}

/** The 20 most used tags. */
export async function fetchPareto(filters: AnalyticsFilters): Promise<TagShare[]> {
  const { where, params } = buildWhereClause(filters);
  const from = where ? `notes JOIN note_tags ON note_tags.path = notes.path ${where}` : 'note_tags';
  const rows = await queryRows(
    `SELECT tag, COUNT(*) AS uses FROM ${from} GROUP BY tag ORDER BY uses DESC LIMIT 20`,
    params,
  );
  return withCumulativePercent(rows.map((row) => ({ tag: row.text('tag'), count: row.number('uses') })));
}

export function withCumulativePercent(tags: { tag: string; count: number }[]): TagShare[] {
  const total = tags.reduce((sum, { count }) => sum + count, 0);
  let soFar = 0;
  return tags.map(({ tag, count }) => {
    soFar += count;
    return { tag, count, cumulativePercent: total ? roundHalfUp((soFar / total) * 100) : 0 };
  });
}

export async function fetchDayOfWeek(filters: AnalyticsFilters): Promise<WeekdayCount[]> {
  const { where, params } = buildWhereClause(filters);
  const rows = await queryRows(
    `SELECT CAST(strftime('%w', created_at) AS INTEGER) AS dow, COUNT(*) AS notes, SUM(word_count) AS words
     FROM notes ${where} GROUP BY dow ORDER BY dow`,
    params,
  );
  return rows.map((row) => ({
    dow: row.number('dow'),
    count: row.number('notes'),
    words: row.number('words'),
  }));
}

/** Notes by the time since their last change. */
export async function fetchFreshnessBar(filters: AnalyticsFilters): Promise<AgeBandCount[]> {
  const { where, params } = buildWhereClause(filters);
  const rows = await queryRows(
    `SELECT CASE WHEN age < 7 THEN '< 1w' WHEN age < 30 THEN '1w-1m' WHEN age < 90 THEN '1m-3m'
       WHEN age < 180 THEN '3m-6m' ELSE '> 6m' END AS band, COUNT(*) AS notes
     FROM (SELECT julianday('now') - julianday(modified_at) AS age FROM notes ${where}) GROUP BY band`,
    params,
  );
  return rows.map((row) => ({ band: row.text('band'), count: row.number('notes') }));
}

/** The 12 most frequent extensions of all files in the vault. */
export async function fetchFileTypeDistribution(): Promise<NamedCount[]> {
  try {
    const types = await window.api.getFileTypeStats();
    return types.slice(0, 12).map(({ ext, count }) => ({ name: ext, value: count }));
  } catch {
    return [];
  }
}
