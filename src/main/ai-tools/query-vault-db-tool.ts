/*
 * Answers a model's SELECT from the index of the vault, and tells it what the answer may leave
 * out. A call first lets the index catch up, then rewrites the SQL so that spellings of tags and
 * apostrophes matter less, and fetches one row more than it will show. The number of rows and a
 * few patterns in the SQL then decide which hints go with them. The patterns look at the query as
 * the model wrote it, not at the rewritten one.
 */
import { Type } from 'typebox';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../shared/default-settings';
import { FAILURES, textOf } from '../../shared/failures';
import { BROKEN_LINKS, NOTES_WITHOUT_LINKS } from '../../shared/link-queries';
import { withAnyCaseOfTags } from '../vault/note-index/either-spelling';
import { hasOwnLimit, limitedSelect } from '../vault/note-index/limited-select';
import { catchUpWithChanges, getIndexer, openIndexIfNeeded } from '../vault/open-index';
import { defineTool } from './define-tool';
import { NOTHING_FOUND, withHints } from './search-hints';

/**
 * Also the size from which a filled LIMIT of the query's own counts as a cut answer.
 */
const DEFAULT_ROWS = 50;
/**
 * Caps the limit parameter only. A LIMIT inside the SQL is not held to it here.
 */
const MAX_ROWS = 200;

/**
 * The description repeats both numbers as text, so they have to be changed together with the
 * constants.
 */
const parameters = Type.Object({
  sql: Type.String({ description: 'SQL SELECT query (read-only)' }),
  limit: Type.Number({ default: DEFAULT_ROWS, description: 'Max rows (default 50, max 200)' }),
});

/**
 * The tests read tables and examples out of this description, so a table line keeps the form "-
 * name(columns)" and an example its label, a colon and the query on one line. The parameters tell
 * the model that limit is a number, while accepts lets anything through for rowLimit to sort out.
 */
export const queryVaultDbTool = defineTool({
  name: 'query_vault_db',
  label: 'Query Vault DB',
  description: `Execute a read-only SQL query against the vault analytics database.

Tables:
- notes(path, name, folder, folder_full, word_count, file_size, created_at, modified_at, outlink_count, external_link_count, task_count, task_done_count, note_type) -- folder '${DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName}' holds your memories: leave them out when you count, list or move the user's notes
- notes_enriched — VIEW of notes + backlink_count + broken_link_count (both know full paths only, not [[alpha]])
- note_tags(path, tag) -- tags in the properties only
- note_links(source, target) -- [[...]] links in the text only
- resolved_links(source, target, note) -- note: path of the note that the link opens, '' if broken
- note_moves(number, old_path, new_path, moved_at) -- moved_at in milliseconds
- notes_fts(path, name, content) -- FTS5, use MATCH syntax; properties other than the title: use grep

Examples:
- To find notes, begin with all words that they may use, in each language of the notes: SELECT path, modified_at, snippet(notes_fts,2,'<b>','</b>','...',40) AS text FROM notes_fts JOIN notes USING (path) WHERE notes_fts MATCH 'boiler* OR heating* OR plumber*' ORDER BY rank LIMIT 20
- SELECT tag, COUNT(*) FROM note_tags GROUP BY tag ORDER BY COUNT(*) DESC
- Changed today: SELECT path FROM notes WHERE date(mtime_ms/1000, 'unixepoch', 'localtime') = date('now', 'localtime')
- Notes linked nowhere (but maybe in properties, or as [text](note.md): use grep): ${NOTES_WITHOUT_LINKS}
- Broken links: ${BROKEN_LINKS}
- Notes that link each other: SELECT DISTINCT a.source, a.note FROM resolved_links a JOIN resolved_links b ON a.source = b.note AND a.note = b.source WHERE a.source < a.note`,
  parameters,
  accepts: Type.Object({ ...parameters.properties, limit: Type.Optional(Type.Unknown()) }),
  parallel: true,
  isHarmless: () => true,
  failsCall: true,
  async run({ sql, limit }, signal) {
    if (getIndexer()) await openIndexIfNeeded(); // its disk may have been away
    const isCurrent = await catchUpWithChanges();
    // Fetched again, because the index may have been opened or closed during the waits above.
    const indexer = getIndexer();
    if (!indexer) return { error: textOf(FAILURES.indexNotReady) };
    // With Infinity, slice keeps all rows and found.length > maxRows cannot hold, so only the
    // query's own LIMIT can mark the answer as cut.
    const maxRows = hasOwnLimit(sql) ? Infinity : rowLimit(limit);
    // The extra row shows whether there are more: for a limit of 50 it asks for 51, and if 51
    // come, 50 are shown and the answer is marked as truncated.
    const found = await indexer.queryForAgent(
      limitedSelect(withAnyApostrophes(withAnyCaseOfTags(sql)), maxRows + 1),
      signal,
    );
    const rows = found.slice(0, maxRows);
    // The first condition keeps LIMIT 0 from counting as filled. Without a LIMIT, ownLimitOf gives
    // NaN, which equals no number.
    const isAtOwnLimit = rows.length > 0 && rows.length === ownLimitOf(sql);
    // For a search by rank, a filled LIMIT means the best matches and not a cut list, so it gets
    // the other hint, whatever its size.
    const isBestFew = isAtOwnLimit && /\border\s+by\s+(?:\w+\.)?rank\b/i.test(sql);
    // A smaller limit without a hint is that of a question for the first few.
    const isCut = found.length > maxRows || (isAtOwnLimit && !isBestFew && rows.length >= DEFAULT_ROWS);
    return {
      ...(isCut && { truncated: true }),
      ...withHints(
        isCut && MORE_ROWS,
        isBestFew && ONLY_THE_BEST,
        rows.length === 0 && hintForNothing(sql),
        !isCurrent && 'The index is still being renewed, so notes may be missing. Ask again in a moment.',
      ),
      rows,
      rowCount: rows.length,
    };
  },
});

/** Phones write "Anna’s". */
const withAnyApostrophes = (sql: string): string =>
  sql.replace(/\blike\s*'(?:[^']|'')*'/gi, (like) => like.replace(/(?<=\p{L})(?:''|’)(?=\p{L})/gu, '_'));

const MORE_ROWS =
  'There may be more rows. Write a higher LIMIT into the query, go on with OFFSET, or count with COUNT(*).';

/** Otherwise "When did I last see Jonas?" is answered with any of his visits, and "all notes on tea" are the best 20. */
const ONLY_THE_BEST =
  'These are the best matches: there may be more, and newer ones. For those: FROM notes_fts JOIN notes USING (path) WHERE … ORDER BY written_at(path, mtime_ms) DESC.';

/**
 * The order of the checks decides: a query with MATCH may also name note_tags or use LIKE, and
 * then the advice on full-text search is the one that is given.
 */
function hintForNothing(sql: string): string | undefined {
  if (/\bmatch\b/i.test(sql)) {
    return `${NOTHING_FOUND} notes_fts knows no endings of words and no properties: use grep, or note_tags.`;
  }
  if (/\bnote_tags\b/i.test(sql)) return 'Nothing found. Use grep for tags in the text, such as "#todo".';
  if (/\blike\b/i.test(sql)) return NOTHING_FOUND;
  // Matches folder = 'Recipes' and tag IN ('x'), but not modified_at >= '2999-01-01', where case
  // plays no part.
  const isComparison = /(?:(?<![<>!])=|\bin\s*\()\s*'[^']/i.test(sql);
  return isComparison ? 'Nothing found. "=" heeds upper and lower case.' : undefined;
}

/** An invalid limit falls back to the default instead of failing the query. */
function rowLimit(limit: unknown): number {
  // 3.9 becomes 3, '7' becomes 7 and null becomes 0. NaN fails the comparison below, so it ends at
  // the default like 0 does.
  const rows = Math.floor(Number(limit));
  return rows >= 1 ? Math.min(rows, MAX_ROWS) : DEFAULT_ROWS;
}

/**
 * Takes the last LIMIT, even across lines, since one in a subquery stands before that of the whole
 * query. "LIMIT 250 OFFSET 1" gives 250, a query without LIMIT gives NaN.
 */
const ownLimitOf = (sql: string): number => Number(/\blimit\s+(\d+)(?!.*\blimit\b)/is.exec(sql)?.[1]);
