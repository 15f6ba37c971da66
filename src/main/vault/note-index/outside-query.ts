import Database from 'better-sqlite3';

import { passage, searchInsideSentences } from './chinese-search';
import { limitedSelect } from './limited-select';

export type Row = Record<string, unknown>;

/** Far above what a window shows or a model reads; a statement with a limit of its own may answer billions of rows. */
const LONGEST_ANSWER = 10_000_000;
const LONGEST_PIECE = 50_000;
const ROW_COST = 50;
const KEPT_STATEMENTS = 100;

/** Asks for columns of the best few hundred notes, and for nothing else. */
const BEST_NOTES =
  /^select\s+\w+(?:\s*,\s*\w+)*\s+from\s+notes_fts\s+where\s+\w+\s+match\s+(?:'(?:[^']|'')*'|\?)\s+order\s+by\s+(?=rank\s+limit\s+\d{1,3}$)/i;

/** Opens an index for statements that a window or a model wrote: they can read it, and nothing else. */
export function openForOutsiders(dbPath: string) {
  const db = new Database(dbPath, { readonly: true, fileMustExist: true });
  db.pragma('temp_store = MEMORY'); // which is watched over, unlike a disk that fills up
  db.function('passage', { deterministic: true }, passage);
  const statements = new Map<string, Database.Statement<unknown[], Row>>();
  const prepare = (sql: string) => {
    const statement = statements.get(sql) ?? db.prepare<unknown[], Row>(sql);
    if (statements.size >= KEPT_STATEMENTS) statements.clear();
    statements.set(sql, statement);
    return statement;
  };

  return {
    /** Hands on the rows in pieces that are quickly taken in. */
    run(sql: string, params: unknown[], handOn: (rows: Row[]) => void): void {
      const { shownAs, ...query } = searchInsideSentences(sortedQuickly(limitedSelect(sql)), params);
      let rows: Row[] = [];
      let pieceCost = 0;
      let cost = 0;
      for (const row of prepare(query.sql).iterate(...query.params)) {
        rows.push(shownAs ? renamed(row, shownAs) : row);
        pieceCost += costOf(row);
        if (pieceCost < LONGEST_PIECE) continue;
        cost += pieceCost;
        if (cost > LONGEST_ANSWER) throw new Error('The answer is too long: select fewer rows or columns');
        handOn(rows);
        rows = [];
        pieceCost = 0;
      }
      handOn(rows);
    },
    close(): void {
      db.close();
    },
  };
}

/**
 * The text index sorts everything that it finds by "rank", where SQLite itself keeps only the best. A sign, which
 * changes no value, leaves the sorting to SQLite. It is the slower one for many rows, or where each costs some work.
 */
const sortedQuickly = (sql: string): string => sql.replace(BEST_NOTES, '$&+');

const renamed = (row: Row, nameOf: (column: string) => string): Row =>
  Object.fromEntries(Object.entries(row).map(([column, value]) => [nameOf(column), value]));

function costOf(row: Row): number {
  let cost = ROW_COST;
  for (const value of Object.values(row)) {
    if (typeof value === 'string' || Buffer.isBuffer(value)) cost += value.length;
  }
  return cost;
}
