import { startOf } from '../../../shared/cut-text';

/** Limits the time of the full-text search, which grows with the query. */
export const MAX_FTS_QUERY_LEN = 500;

export const truncateFtsQuery = (query: string, max = MAX_FTS_QUERY_LEN): string => startOf(query, max);

/** Quotes the query as one phrase, so that it cannot contain operators. */
export const escapeFtsQuery = (query: string): string => `"${query.replaceAll('"', '""')}"`;
