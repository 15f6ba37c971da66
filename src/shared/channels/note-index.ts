/*
 * Serves lookups over the notes: text search, a vault scan, SQL queries and the capture of a web
 * page as a note.
 */
import { request } from '../channel';
import type {
  CapturedNote,
  DbQueryResult,
  IndexStatusAnswer,
  NoteSearchResult,
  VaultAnalyticsNote,
} from '../types/notes';

/**
 * Pass values for DB_QUERY through params rather than joining them into the SQL text, where a
 * quote would change the statement.
 */
export const NOTE_INDEX_CHANNELS = {
  SEARCH_BUILD_INDEX: request<[], boolean>('search:build-index'),
  SEARCH_QUERY: request<[query: string, limit?: number], NoteSearchResult[]>('search:query'),
  ANALYTICS_SCAN_VAULT: request<[], VaultAnalyticsNote[]>('analytics:scan-vault'),
  DB_QUERY: request<[sql: string, params?: unknown[]], DbQueryResult>('db:query'),
  DB_GET_STATUS: request<[], IndexStatusAnswer>('db:get-status'),
  DB_FULL_SYNC: request<[], void>('db:full-sync'),
  CAPTURE_URL: request<[url: string], CapturedNote>('capture:url'),
};
