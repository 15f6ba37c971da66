import { roundHalfUp } from '../../lib/round';
import { queryRows, queryTotals } from './db-query';
import { type AnalyticsFilters, buildWhereClause } from './filters';

/** More days than a vault can have; without a limit of its own a statement answers its first 200 rows only. */
export const ALL_DAYS = 'LIMIT 100000';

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

/** The last 12 weeks; in a vault that rests, those before its newest note. */
export async function fetchTrend(filters: AnalyticsFilters): Promise<WeekOfNotes[]> {
  const weeks = await fetchWeeks(12, filters);
  if (weeks.length > 0) return weeks;
  const { where, params } = buildWhereClause(filters);
  const newest = await queryTotals(`SELECT MAX(created_at) AS day FROM notes ${where}`, params);
  return fetchWeeks(12, filters, newest.text('day'));
}

/**
 * So many weeks up to a day, from the first in which notes were created. Those without notes count as well, or a gap would
 * look like steady writing. Each is named after its Monday ("2026-W52"), or the one at New Year would have two names.
 */
export async function fetchWeeks(
  count: number,
  filters: AnalyticsFilters,
  lastDay: string | null = null, // today
): Promise<WeekOfNotes[]> {
  const { where, params } = buildWhereClause(filters);
  const monday = (day: string) => `date(${day}, 'weekday 0', '-6 days')`;
  const rows = await queryRows(
    `SELECT strftime('%Y-W%W', monday) AS week, notes, words
     FROM (WITH RECURSIVE weeks (monday) AS (
       SELECT ${monday("coalesce(?, date('now', 'localtime'))")}
       UNION ALL SELECT date(monday, '-7 days') FROM weeks LIMIT ${count}
     ) SELECT monday FROM weeks)
     LEFT JOIN (SELECT ${monday('created_at')} AS monday, SUM(word_count) AS words, COUNT(*) AS notes
       FROM notes ${where} GROUP BY 1) USING (monday)
     ORDER BY monday`,
    [lastDay, ...params],
  );
  const weeks = rows.map((row) => ({
    week: row.text('week'),
    notesCount: row.number('notes'),
    wordsCount: row.number('words'),
  }));
  const first = weeks.findIndex(({ notesCount }) => notesCount > 0);
  return first < 0 ? [] : weeks.slice(first);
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
     FROM (SELECT julianday('now', 'localtime') - julianday(modified_at) AS age FROM notes ${where}) GROUP BY band`,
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
