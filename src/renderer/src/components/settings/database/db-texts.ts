/*
 * Holds the labels of the database panel in English and Chinese, and the queries it offers
 * ready-made. The panel picks both by the current language, so `en` and `zh` are keys and not just
 * names.
 */
import { BROKEN_LINKS, NOTES_WITHOUT_LINKS } from '../../../../../shared/link-queries';
import { plural } from '../../../lib/plural';

/**
 * Both languages need the same keys, or reading a label from the chosen one would not pass the
 * type check.
 */
export const DB_TEXT = {
  en: {
    sqliteAnalytics: 'SQLite Analytics DB',
    status: 'Status',
    ready: 'Ready',
    notInitialized: 'Not initialized',
    notesIndexed: 'Notes Indexed',
    lastFullSync: 'Last Full Sync',
    dbPath: 'DB Path',
    initError: 'Init error',
    fullSync: 'Full Sync',
    syncing: 'Syncing...',
    refreshStatus: 'Refresh Status',
    quickQueries: 'Quick Queries',
    sqlQuery: 'SQL Query (Ctrl+Enter to run)',
    run: 'Run',
    clear: 'Clear',
    error: 'Error',
    rows: (count: number) => plural(count, 'row'),
    emptyResult: 'Empty result set',
  },
  zh: {
    sqliteAnalytics: 'SQLite 分析数据库',
    status: '状态',
    ready: '就绪',
    notInitialized: '未初始化',
    notesIndexed: '已索引笔记',
    lastFullSync: '最后完全同步',
    dbPath: '数据库路径',
    initError: '初始化错误',
    fullSync: '完全同步',
    syncing: '同步中...',
    refreshStatus: '刷新状态',
    quickQueries: '快速查询',
    sqlQuery: 'SQL 查询（Ctrl+Enter 执行）',
    run: '执行',
    clear: '清除',
    error: '错误',
    // Chinese has no plural ending, so the number is simply put in.
    rows: (count: number) => `${count} 行`,
    emptyResult: '空结果集',
  },
};

/**
 * The first entry is also the editor's initial text, so the list must not be empty. `en` serves as
 * the React key and has to be unique. A `LIMIT` is appended to the shared link queries, which
 * therefore must not end with one of their own.
 */
export const PRESET_QUERIES = [
  { en: 'Count', zh: '计数', sql: 'SELECT COUNT(*) as total FROM notes' },
  {
    en: 'Tags Top 10',
    zh: '标签 TOP 10',
    sql: 'SELECT tag, COUNT(*) as cnt FROM note_tags GROUP BY tag ORDER BY cnt DESC LIMIT 10',
  },
  {
    en: 'Folders',
    zh: '文件夹',
    sql: 'SELECT folder, COUNT(*) as cnt FROM notes GROUP BY folder ORDER BY cnt DESC',
  },
  {
    en: 'Recent 10',
    zh: '最近 10',
    sql: 'SELECT name, folder, word_count, modified_at FROM notes ORDER BY modified_at DESC LIMIT 10',
  },
  {
    en: 'Orphans',
    zh: '孤立',
    sql: `${NOTES_WITHOUT_LINKS} LIMIT 20`,
  },
  {
    en: 'Broken Links',
    zh: '断链',
    sql: `${BROKEN_LINKS} LIMIT 20`,
  },
  {
    en: 'FTS Test',
    zh: 'FTS 测试',
    sql: "SELECT path, snippet(notes_fts,2,'[',']','...',10) as snip FROM notes_fts WHERE content MATCH '知识' LIMIT 10",
  },
  { en: 'DB Size', zh: 'DB 大小', sql: 'SELECT key, value FROM meta' },
];
