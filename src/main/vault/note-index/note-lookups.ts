import { createRequire } from 'node:module';
import { setImmediate as nextTurn } from 'node:timers/promises';

import type Database from 'better-sqlite3';

import { foldCase } from '../../../shared/fold-case';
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
  const mostUsedTags = db
    .prepare<[number], string>('SELECT tag FROM note_tags GROUP BY tag ORDER BY COUNT(*) DESC, tag LIMIT ?')
    .pluck();
  const alike = db
    .prepare<[string, string], string>(
      "SELECT path FROM notes WHERE path LIKE ? ESCAPE '\\' OR path LIKE ? ESCAPE '\\'",
    )
    .pluck();

  /** Order of preference: the exact path, the path in another case, then the shortest path that ends with the link. */
  const findNote = (name: string): string | undefined => {
    if (!name) return undefined;
    const file = /\.md$/i.test(name) ? name : `${name}.md`;
    const pattern = patternFor(file);
    const wanted = foldCase(`/${file}`);
    const rankOf = (path: string) =>
      path === file ? 0 : path.length + (foldCase(`/${path}`) === wanted ? 0 : MAX_PATH);
    return alike
      .all(pattern, `%/${pattern}`)
      .filter((path) => foldCase(`/${path}`).endsWith(wanted))
      .toSorted((one, other) => rankOf(one) - rankOf(other))[0];
  };

  return {
    mostUsedTags: (count: number) => mostUsedTags.all(count),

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

const MAX_PATH = 1_000_000;

/**
 * A LIKE pattern for all spellings of a name, and a few others: SQLite ignores the case of A to Z only, and macOS writes
 * "ü" in a file name as two characters.
 */
const patternFor = (name: string): string =>
  name
    .normalize()
    .replace(/[\\%_]/g, '\\$&')
    .replace(/[^\0-\x7f]/gu, (letter) => {
      if (letter.normalize('NFD') !== letter) return '%';
      return letter.toLowerCase() === letter.toUpperCase() ? letter : '_';
    });

export type NoteLookups = ReturnType<typeof openNoteLookups>;
