import type { Statement } from 'better-sqlite3';

import type { MemoryDb } from './memory-db';

const prepared = new WeakMap<MemoryDb, Map<string, Statement>>();

/**
 * Prepared-statement cache, for statements that run once for each of many memories. Preparing them each time doubles the
 * work, and leaves so much for the garbage collector that it blocks the windows for 50 ms at a time.
 */
export function prepareOnce<Args extends unknown[] = unknown[], Row = unknown>(
  db: MemoryDb,
  sql: string,
): Statement<Args, Row> {
  const statements = prepared.get(db) ?? new Map<string, Statement>();
  prepared.set(db, statements);
  const statement = statements.get(sql) ?? db.prepare(sql);
  statements.set(sql, statement);
  return statement as Statement<Args, Row>;
}
