import { isRecord } from '../../../../../shared/values';
import { parseNestedJson } from '../../../lib/read-result';

export type Row = Record<string, unknown>;

export const hasRows = (value: unknown): value is { rows: unknown[] } =>
  isRecord(value) && Array.isArray(value.rows);

/** The rows that a query found; undefined when it found none or failed. */
export function parseResultRows(result: string | undefined): Row[] | undefined {
  const value = parseNestedJson(result);
  const rows = hasRows(value) ? value.rows : value;
  if (!Array.isArray(rows) || !isRecord(rows[0])) return undefined;
  return rows.map((row) => (isRecord(row) ? row : {}));
}
