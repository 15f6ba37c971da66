import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import Database from 'better-sqlite3';

/**
 * Gives the notes of a new vault dates of creation over two years, more of them recent, so that charts over time have
 * something to show. Files cannot carry such dates, but the index leaves the rows of unchanged notes alone.
 */
export async function spreadNoteDates(vault: string, signal?: AbortSignal): Promise<void> {
  const path = join(vault, '.marigrove', 'analytics.db');
  while (!isIndexed(path)) await wait(100, undefined, { signal });
  const db = new Database(path, { timeout: 5000 });
  db.exec(`
    WITH ages AS (SELECT path, (rowid * 7919) % 730 AS age FROM notes)
    UPDATE notes SET created_at = date(modified_at, '-' || (age * age / 730) || ' days')
    FROM ages WHERE ages.path = notes.path`);
  db.close();
}

/** Whether the first sync has ended. */
function isIndexed(path: string): boolean {
  if (!existsSync(path)) return false;
  const db = new Database(path, { readonly: true });
  try {
    return db.prepare("SELECT 1 FROM meta WHERE key = 'last_full_scan'").get() !== undefined;
  } catch {
    return false; // its tables are still being made
  } finally {
    db.close();
  }
}
