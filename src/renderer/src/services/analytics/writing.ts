/*
 * Gathers the figures about writing for one set of filters. fetchWritingData starts six queries at
 * once, and each builds its own WHERE clause from the same filters, so none waits for another.
 * Sums since a day go through totalSince, the weeks come from fetchWeeks, and computeStreaks
 * counts the streaks from the days that SQL finds.
 */
import { roundHalfUp } from '../../lib/round';
import { queryRows, queryTotals } from './db-query';
import { type AnalyticsFilters, buildWhereClause, buildWhereClauseWith } from './filters';
import { ALL_DAYS, fetchWeeks } from './overview';
import { computeStreaks, type Streaks } from './streaks';

export interface WeekOfWords {
  week: string;
  words: number;
}

export interface CreatedNote {
  date: string;
  name: string;
  words: number;
  folder: string;
}

export interface WritingData extends Streaks {
  weeklyWords: number;
  monthlyNotes: number;
  dailyAvgWords: number;
  weeklyTrend24: WeekOfWords[];
  creationTimeline: CreatedNote[];
}

export async function fetchWritingData(filters: AnalyticsFilters): Promise<WritingData> {
  // The names follow the order of the calls below, so move both together. One query that fails
  // rejects the whole.
  const [streaks, weeklyWords, monthlyNotes, dailyAvgWords, weeklyTrend24, creationTimeline] =
    await Promise.all([
      fetchStreaks(filters),
      fetchWeeklyWords(filters),
      fetchMonthlyNotes(filters),
      fetchDailyAvgWords(filters),
      fetchWeeklyTrend24(filters),
      fetchCreationTimeline(filters),
    ]);
  return { ...streaks, weeklyWords, monthlyNotes, dailyAvgWords, weeklyTrend24, creationTimeline };
}

/** A day counts when a note was created or last changed on it. */
export async function fetchStreaks(filters: AnalyticsFilters): Promise<Streaks> {
  const { where, params } = buildWhereClause(filters);
  // The clause stands in the statement twice, so its parameters go in twice too. UNION drops the
  // days that occur more than once.
  const rows = await queryRows(
    `SELECT created_at AS day FROM notes ${where} UNION SELECT modified_at FROM notes ${where}
     ORDER BY day DESC ${ALL_DAYS}`,
    [...params, ...params],
  );
  return computeStreaks(rows.map((row) => row.text('day')));
}

/** Since Monday, like the weeks of the charts. */
export const fetchWeeklyWords = (filters: AnalyticsFilters) =>
  totalSince("'weekday 0', '-6 days'", 'SUM(word_count)', filters);

export const fetchMonthlyNotes = (filters: AnalyticsFilters) =>
  totalSince("'start of month'", 'COUNT(*)', filters);

/**
 * Divided by 30 however many days have notes: 4,500 words from three days give 150.
 */
export const fetchDailyAvgWords = async (filters: AnalyticsFilters) =>
  roundHalfUp((await totalSince("'-30 days'", 'SUM(word_count)', filters)) / 30);

/**
 * `start` holds modifiers of SQLite's date(), quotes included, and becomes part of the statement,
 * so pass constants only. On Wednesday 2026-12-30, 'weekday 0' leads to Sunday 2027-01-03 and '-6
 * days' back to Monday 2026-12-28; a Sunday stays where it is and so ends its week.
 */
async function totalSince(start: string, amount: string, filters: AnalyticsFilters): Promise<number> {
  const { where, params } = buildWhereClauseWith(`created_at >= date('now', 'localtime', ${start})`, filters);
  return (await queryTotals(`SELECT ${amount} AS total FROM notes ${where}`, params)).number('total');
}

/**
 * Shorter than 24 when the earliest weeks have no notes, and empty when none has; unlike
 * fetchTrend, it does not go back to the newest note.
 */
export async function fetchWeeklyTrend24(filters: AnalyticsFilters): Promise<WeekOfWords[]> {
  const weeks = await fetchWeeks(24, filters);
  return weeks.map(({ week, wordsCount }) => ({ week, words: wordsCount }));
}

/** The notes of the last 90 days, newest first; more points could not be told apart. */
export async function fetchCreationTimeline(filters: AnalyticsFilters): Promise<CreatedNote[]> {
  const { where, params } = buildWhereClauseWith(
    "created_at >= date('now', 'localtime', '-90 days')",
    filters,
  );
  const rows = await queryRows(
    `SELECT created_at, name, word_count, folder FROM notes ${where} ORDER BY created_at DESC LIMIT 5000`,
    params,
  );
  return rows.map((row) => ({
    date: row.text('created_at'),
    name: row.text('name'),
    words: row.number('word_count'),
    folder: row.text('folder'),
  }));
}
