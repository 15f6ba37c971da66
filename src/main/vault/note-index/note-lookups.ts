import { createRequire } from 'node:module';
import { setImmediate as nextTurn } from 'node:timers/promises';

import type Database from 'better-sqlite3';

import type { NoteSlice } from '../../../shared/types/notes';
import { normalizeRelativePath, withoutAlias } from '../notes/note-figures';
import type { NoteTreeRow } from './note-index-types';

const TREE_ROWS_PER_STEP = 100;
const BUSY_TIMEOUT_MS = 100;

const require = createRequire(import.meta.url); // loads SQLite lazily, so that the windows start faster

/**
 * Read-only queries that run directly in the main process. Each step has to be short, because it blocks all windows.
 */
export function openNoteLookups(dbPath: string) {
  const Sqlite: typeof Database = require('better-sqlite3');
  const db = new Sqlite(dbPath, { readonly: true, fileMustExist: true, timeout: BUSY_TIMEOUT_MS });
  const count = db.prepare<[], number>('SELECT COUNT(*) FROM notes').pluck();
  const lastFullSync = db.prepare<[], string>("SELECT value FROM meta WHERE key = 'last_full_scan'").pluck();
  const treeRows = db.prepare<[string, number], NoteTreeRow & { tag_lines: string | null }>(`
    SELECT path, name, folder_full, mtime_ms, title, cover_ref, preview,
      (SELECT group_concat(tag, char(10)) FROM note_tags t WHERE t.path = n.path) AS tag_lines
    FROM notes n WHERE path > ? ORDER BY path LIMIT ?`);
  // Order of preference: the exact path, then the shortest path that ends with the link.
  const linked = db
    .prepare<{ file: string; ending: string }, string>(
      `SELECT path FROM notes WHERE path = @file COLLATE NOCASE OR path LIKE @ending ESCAPE '\\'
       ORDER BY path = @file DESC, path = @file COLLATE NOCASE DESC, length(path)
       LIMIT 1`,
    )
    .pluck();

  const findNote = (name: string): string | undefined => {
    if (!name) return undefined;
    // macOS writes "ü" in a file name as two characters.
    for (const spelling of new Set([name, name.normalize('NFC'), name.normalize('NFD')])) {
      const file = /\.md$/i.test(spelling) ? spelling : `${spelling}.md`;
      const found = linked.get({ file, ending: `%/${file.replace(/[\\%_]/g, '\\$&')}` });
      if (found !== undefined) return found;
    }
    return undefined;
  };

  return {
    status: () => ({ noteCount: count.get() ?? 0, lastFullSync: lastFullSync.get() || null }),

    /**
     * All notes in the order of their paths, or at most `count` of those behind a path. Empty until the first sync has
     * finished, because an incomplete tree would look as if notes had been lost.
     */
    async treeRows({ after, count }: NoteSlice = { after: '', count: Infinity }): Promise<NoteTreeRow[]> {
      const all: NoteTreeRow[] = [];
      if (!lastFullSync.get()) return all;
      while (all.length < count) {
        const wanted = Math.min(TREE_ROWS_PER_STEP, count - all.length);
        const rows = treeRows.all(all.at(-1)?.path ?? after, wanted);
        for (const { tag_lines, ...row } of rows) all.push({ ...row, tags: tag_lines?.split('\n') ?? [] });
        if (rows.length < wanted) break;
        await nextTurn();
      }
      return all;
    },

    /**
     * Resolves the target of a wiki link, which may contain a heading and an alias. A "#" begins a heading only when no
     * note has the longer name, as in "C# notes".
     */
    resolveNotePath(target: string): string | undefined {
      const link = withoutAlias(target);
      const names = [link, link.slice(0, link.lastIndexOf('#')), link.split('#', 1)[0]!];
      for (const name of new Set(link.includes('#') ? names : [link])) {
        const found = findNote(normalizeRelativePath(name.trim()));
        if (found !== undefined) return found;
      }
      return undefined;
    },

    close(): void {
      db.close();
    },
  };
}

export type NoteLookups = ReturnType<typeof openNoteLookups>;
