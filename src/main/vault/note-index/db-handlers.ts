/*
 * Answers IPC requests about the note index: running SQL on it, reporting its state and syncing it
 * again. A query needs an indexer and fails without one, while the status request first opens a
 * missing index itself and turns a failure into part of its answer.
 */
import { FAILURES, errorOf } from '../../../shared/failures';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { DbQueryResult, IndexStatusAnswer } from '../../../shared/types/notes';
import { messageOf } from '../../../shared/values';
import { handle } from '../../ipc/handle';
import { log } from '../../logging/logger';
import { getVaultPath } from '../current-vault';
import { requireVaultFolder } from '../files/vault-folder';
import { getCurrentIndexer, getIndexer, getIndexError, openIndexIfNeeded, refreshIndex } from '../open-index';
import { indexPathOf } from './vault-indexer';

const logger = log.scope('VaultIndexer');

export function registerDbHandlers(): void {
  handle(IPC_CHANNELS.DB_QUERY, queryIndex);
  handle(IPC_CHANNELS.DB_GET_STATUS, getIndexStatus);
  handle(IPC_CHANNELS.DB_FULL_SYNC, refreshIndex);
}

async function queryIndex(sql: string, params: unknown[] = []): Promise<DbQueryResult> {
  const rows = await (await requireIndexer()).query(sql, params.map(toSqlValue));
  // The column names come from the first row, so a query that finds nothing reports no columns
  // either.
  return { columns: Object.keys(rows[0] ?? {}), rows, rowCount: rows.length };
}

/** Opens the index when a vault has none yet, which includes its first sync. */
async function getIndexStatus(): Promise<IndexStatusAnswer> {
  const vaultPath = getVaultPath();
  if (vaultPath) {
    // A failed opening is logged, not thrown, so the request still gets an answer.
    await openIndexIfNeeded().catch((error) => logger.error('Lazy init from db:get-status failed:', error));
  }
  const closed = {
    ready: false,
    noteCount: 0,
    lastFullSync: null,
    dbPath: vaultPath ? indexPathOf(vaultPath) : null,
  };
  // An error of the index takes precedence; only without one is the vault folder checked.
  return { ...(getIndexer()?.getStatus() ?? closed), initError: getIndexError() ?? missingVault(vaultPath) };
}

/** An index that is open when the disk of the vault is removed goes on answering. */
function missingVault(vaultPath: string): string | null {
  try {
    if (vaultPath) requireVaultFolder(vaultPath);
    return null;
  } catch (error) {
    return messageOf(error);
  }
}

async function requireIndexer() {
  const indexer = await getCurrentIndexer();
  if (!indexer) throw errorOf(FAILURES.indexNotReady);
  return indexer;
}

/**
 * Lists, objects and booleans are bound as JSON text: `true` becomes 'true' and [1, 2] becomes
 * '[1,2]'.
 */
function toSqlValue(value: unknown): string | number | null {
  if (value === null || value === undefined) return null;
  return typeof value === 'string' || typeof value === 'number' ? value : JSON.stringify(value);
}
