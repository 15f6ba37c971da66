import Database from 'better-sqlite3';

import { FAILURES, errorOf } from '../../../shared/failures';
import { foldCase } from '../../../shared/fold-case';
import { writtenAt } from '../notes/written-at';
import { inEitherSpelling } from './either-spelling';
import { limitedSelect } from './limited-select';
import { RESOLVED_LINKS } from './resolved-links';
import { GAP, withGaps, withoutGaps, withQuotes, withSearchedTexts } from './text-search';

export type Row = Record<string, unknown>;

/**
 * Limit for the size of a result, far above what a window shows or a model reads. A statement with its own LIMIT could
 * return billions of rows.
 */
const MAX_RESULT_SIZE = 10_000_000;
const MAX_CHUNK_SIZE = 50_000;
const ROW_COST = 50;
const MAX_CACHED_STATEMENTS = 100;

/** Matches statements that only select columns of the few hundred notes with the best rank. */
const SELECT_BEST_NOTES =
  /^select\s+\w+(?:\s*,\s*\w+)*\s+from\s+notes_fts\s+where\s+\w+\s+match\s+(?:'(?:[^']|'')*'|\?)\s+order\s+by\s+(?=rank\s+limit\s+\d{1,3}$)/i;

const TEXT_FUNCTIONS = {
  composed: (text: string) => text.normalize(),
  fold: foldCase,
  with_gaps: withGaps,
  with_quotes: withQuotes,
};

/** SQLite's functions for texts, among them those behind LIKE and GLOB. */
const SQLITES_OWN = ['like', 'glob', 'length', 'lower', 'upper', 'instr', 'replace', 'substr', 'substring'];

function connect(dbPath: string): Database.Database {
  const db = new Database(dbPath, { readonly: true, fileMustExist: true });
  db.pragma('temp_store = MEMORY'); // memory is limited by the watchdog, disk space is not
  for (const [name, change] of Object.entries(TEXT_FUNCTIONS)) {
    db.function(name, { deterministic: true }, (text) => (typeof text === 'string' ? change(text) : text));
  }
  db.function('written_at', { deterministic: true }, (path, mtimeMs) =>
    writtenAt(String(path), Number(mtimeMs)),
  );
  // Links to pictures, recordings and other files are stored like links to notes ("photo.png.md"). So
  // a broken link to "Node.js" counts as one to a file.
  db.function('has_ending', { deterministic: true }, (target) =>
    Number(/\.[a-z][a-z\d]*\.md$/i.test(String(target))),
  );
  db.exec(RESOLVED_LINKS);
  return db;
}

/**
 * SQLite's own functions would count the gaps, and find no word across them. Here they get texts without gaps, and answer as ever:
 * `plainDb` runs them, which still has them.
 */
function hideGaps(db: Database.Database, plainDb: Database.Database): void {
  const calls = new Map<string, Database.Statement>();
  const options = { deterministic: true, varargs: true, safeIntegers: true }; // without the last, 3 would become 3.0
  for (const name of SQLITES_OWN) {
    db.function(name, options, (...values: unknown[]) => {
      const shown = values.map((value) => (typeof value === 'string' ? `replace(?, '${GAP}', '')` : '?'));
      const sql = `SELECT ${name}(${shown.join()})`;
      const call = calls.get(sql) ?? plainDb.prepare(sql).pluck().safeIntegers();
      calls.set(sql, call);
      return call.get(values);
    });
  }
}

/** Opens the index read-only, for untrusted SQL that a window or a model wrote. */
export function openForUntrustedSql(dbPath: string) {
  const db = connect(dbPath);
  // Only the texts of the notes have gaps. All other statements are faster with SQLite's own functions.
  const textDb = connect(dbPath);
  hideGaps(textDb, db);
  const statements = new Map<string, Database.Statement<unknown[], Row>>();
  const prepare = (sql: string) => {
    const statement =
      statements.get(sql) ?? (/notes_fts/i.test(sql) ? textDb : db).prepare<unknown[], Row>(sql);
    if (statements.size >= MAX_CACHED_STATEMENTS) statements.clear();
    statements.set(sql, statement);
    return statement;
  };

  return {
    /** Streams the rows in small chunks. */
    run(sql: string, params: unknown[], onRows: (rows: Row[]) => void): void {
      const statement = withSearchedTexts(sortOutsideTextIndex(inEitherSpelling(limitedSelect(sql))));
      let rows: Row[] = [];
      let chunkCost = 0;
      let cost = 0;
      for (const row of prepare(statement).iterate(...params)) {
        for (const [column, value] of Object.entries(row)) {
          if (typeof value === 'string') row[column] = withoutGaps(value);
        }
        rows.push(row);
        chunkCost += costOf(row);
        if (chunkCost < MAX_CHUNK_SIZE) continue;
        cost += chunkCost;
        if (cost > MAX_RESULT_SIZE) throw errorOf(FAILURES.answerTooLarge);
        onRows(rows);
        rows = [];
        chunkCost = 0;
      }
      onRows(rows);
    },
    close(): void {
      textDb.close();
      db.close();
    },
  };
}

/**
 * Performance: with "ORDER BY rank", the text index sorts all matches. A unary plus, which does not change the value,
 * makes SQLite itself sort, and it keeps only the best rows. That is slower for many rows or expensive columns, so it
 * applies only to the simple statements above.
 */
const sortOutsideTextIndex = (sql: string): string => sql.replace(SELECT_BEST_NOTES, '$&+');

function costOf(row: Row): number {
  let cost = ROW_COST;
  for (const value of Object.values(row)) {
    if (typeof value === 'string' || Buffer.isBuffer(value)) cost += value.length;
  }
  return cost;
}
