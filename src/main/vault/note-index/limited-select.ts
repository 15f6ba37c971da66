import { FAILURES, errorOf } from '../../../shared/failures';
const DEFAULT_ROWS = 200;

/**
 * Allows only SELECT statements and adds a LIMIT if there is none, on a new line, because a comment at the end would
 * swallow it.
 */
export function limitedSelect(sql: string, rows = DEFAULT_ROWS): string {
  const statement = sql.trim().replace(/;+\s*$/, '');
  if (!/^select\b/i.test(statement)) throw errorOf(FAILURES.onlySelect);
  return hasOwnLimit(statement) ? statement : `${statement}\nLIMIT ${rows}`;
}

export const hasOwnLimit = (sql: string): boolean => /\blimit\b/i.test(sql);
