import { textOr } from '../../../../shared/values';
import { createLogger } from '../../lib/logger';

const logger = createLogger('useAnalytics');

/** A row whose values are read as numbers and texts; a missing one is 0 or an empty text. */
export interface AnalyticsRow {
  number(column: string): number;
  text(column: string): string;
}

/** Runs a SELECT on the note index. It never fails: without an answer there are no rows. */
export async function dbQuery(sql: string, params: unknown[] = []): Promise<Record<string, unknown>[]> {
  if (!window.api?.dbQuery) return [];
  try {
    return (await window.api.dbQuery(sql, params))?.rows ?? [];
  } catch (error) {
    logger.error('dbQuery error:', error, sql);
    return [];
  }
}

export async function queryRows(sql: string, params: unknown[] = []): Promise<AnalyticsRow[]> {
  return (await dbQuery(sql, params)).map(readRow);
}

/** For statements that answer one row of sums and counts. */
export async function queryTotals(sql: string, params: unknown[] = []): Promise<AnalyticsRow> {
  const [row = {}] = await dbQuery(sql, params);
  return readRow(row);
}

const readRow = (row: Record<string, unknown>): AnalyticsRow => ({
  number: (column) => Number(row[column]) || 0,
  text: (column) => {
    const value = row[column];
    return typeof value === 'number' ? String(value) : textOr(value, '');
  },
});
