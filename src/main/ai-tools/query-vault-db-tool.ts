import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import { BROKEN_LINKS, NOTES_WITHOUT_LINKS } from '../../shared/link-queries';
import { limitedSelect } from '../vault/note-index/limited-select';
import { getIndexer, openIndexIfNeeded } from '../vault/open-index';
import { defineTool } from './define-tool';

const DEFAULT_ROWS = 50;
const MAX_ROWS = 200;

const parameters = Type.Object({
  sql: Type.String({ description: 'SQL SELECT query (read-only)' }),
  limit: Type.Number({ default: DEFAULT_ROWS, description: 'Max rows (default 50, max 200)' }),
});

export const queryVaultDbTool = defineTool({
  name: 'query_vault_db',
  label: 'Query Vault DB',
  description: `Execute a read-only SQL query against the vault analytics database.

Tables:
- notes(path, name, folder, folder_full, word_count, file_size, created_at, modified_at, outlink_count, external_link_count, task_count, task_done_count, note_type)
- notes_enriched — VIEW of notes + backlink_count + broken_link_count (both know full paths only, not links such as [[alpha]])
- note_tags(path, tag)
- note_links(source, target)
- notes_fts(path, name, content) -- FTS5, use MATCH syntax

Examples:
- SELECT tag, COUNT(*) FROM note_tags GROUP BY tag ORDER BY COUNT(*) DESC
- SELECT * FROM notes WHERE modified_at >= date('now', '-7 days')
- Notes linked nowhere: ${NOTES_WITHOUT_LINKS}
- Broken links: ${BROKEN_LINKS}
- SELECT path, snippet(notes_fts,2,'<b>','</b>','...',20) FROM notes_fts WHERE content MATCH 'keyword'`,
  parameters,
  accepts: Type.Object({ ...parameters.properties, limit: Type.Optional(Type.Unknown()) }),
  parallel: true,
  failsCall: true,
  async run({ sql, limit }, signal) {
    if (getIndexer()) await openIndexIfNeeded(); // its disk may have been away
    const indexer = getIndexer();
    if (!indexer) return { error: textOf(FAILURES.indexNotReady) };
    const rows = await indexer.queryForAgent(limitedSelect(sql, rowLimit(limit)), signal);
    return { rows, rowCount: rows.length };
  },
});

/** An invalid limit falls back to the default instead of failing the query. */
function rowLimit(limit: unknown): number {
  const rows = Math.floor(Number(limit));
  return rows >= 1 ? Math.min(rows, MAX_ROWS) : DEFAULT_ROWS;
}
