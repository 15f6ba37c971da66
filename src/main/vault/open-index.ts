import { FAILURES, errorOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { log } from '../logging/logger';
import { getVaultPath } from './current-vault';
import { requireVaultFolder } from './files/vault-folder';
import { VaultIndexer } from './note-index/vault-indexer';
import { startVaultWatching, stopWatching } from './watching/vault-watcher';

/** The note index of the open vault, and the file watchers that keep it and the window current. */

const PERIODIC_SYNC_MS = 30 * 60 * 1000;
const CATCH_UP_LIMIT_MS = 10_000;

const logger = log.scope('VaultIndexer');

let indexer: VaultIndexer | undefined;
let lastInitError: string | null = null;
let started: Promise<void> = Promise.resolve();
let reopening: Promise<void> | undefined;
let closed: Promise<void> = Promise.resolve();

/** Available as soon as the index is opened, also during its first sync. */
export const getIndexer = (): VaultIndexer | undefined => indexer;

/** Why the last opening failed, if it did. */
export const getIndexError = (): string | null => lastInitError;

/** Resolves when the index has had its first sync, or could not be opened. */
export const whenNotesIndexed = (): Promise<void> => started;

/** Vault service. */
export function followVault(): () => Promise<void> {
  const own = openIndex().catch((error) => logger.error('Auto-init failed:', error));
  started = own;
  const timer = setInterval(() => {
    (indexer ? refreshIndex() : openIndex()).catch((error) => logger.error('Periodic sync error:', error));
  }, PERIODIC_SYNC_MS).unref();
  return async () => {
    clearInterval(timer);
    stopWatching();
    await closeVaultIndexer();
    await own;
  };
}

/** Opens the index, and the watchers once it is synced: those of an earlier opening may watch files that are gone. */
async function openIndex(): Promise<void> {
  if ((await initVaultIndexer()) && indexer) startVaultWatching(indexer);
}

/**
 * Opens the index if it is closed, because the vault's disk came later than the program, or if it belongs to files that
 * are gone, because the disk was away meanwhile.
 */
export async function openIndexIfNeeded(): Promise<void> {
  if (!reopening && indexer?.isReplaced() !== false) {
    reopening = openIndex().finally(() => {
      reopening = undefined;
    });
  }
  await reopening;
}

/**
 * The index for what a window asks. When the vault has come back as other files, such as a restored backup, it waits for
 * their index: the old one would go on answering.
 */
export async function getCurrentIndexer(): Promise<VaultIndexer | undefined> {
  if (reopening || indexer?.isReplaced()) {
    await openIndexIfNeeded().catch((error) => logger.error('Opening the new index failed:', error));
  }
  return indexer;
}

let mayLackChanges = false;
let catchingUp: Promise<void> = Promise.resolve();

/** To be called when notes may have changed: the file watcher reports them seconds later. */
export function expectChanges(): void {
  mayLackChanges = true;
}

/**
 * Waits until the index knows the changes that were expected, and has had its first sync. Returns false when that takes
 * too long.
 */
export function catchUpWithChanges(): Promise<boolean> {
  if (mayLackChanges && indexer) {
    mayLackChanges = false;
    catchingUp = refreshIndex().catch((error) => logger.error('fullSync failed:', error));
  }
  return endsWithin(CATCH_UP_LIMIT_MS, Promise.all([started, catchingUp]));
}

/** Syncs the index with all files. */
export async function refreshIndex(): Promise<void> {
  if (!indexer) throw errorOf(FAILURES.indexNotReady);
  if (indexer.isReplaced()) await openIndex();
  else await indexer.fullSync();
}

/**
 * Opens and syncs the index of the current vault. Returns false when there is none or another vault was opened
 * meanwhile, whose own call then takes care of the index.
 */
export async function initVaultIndexer(): Promise<boolean> {
  const vaultPath = getVaultPath();
  const allClosed = closeVaultIndexer();
  if (!vaultPath) {
    logger.warn('No vault path set, skipping init');
    lastInitError = 'Vault path not configured';
    return false;
  }

  logger.info('Initializing for vault:', vaultPath);
  try {
    requireVaultFolder(vaultPath);
  } catch (error) {
    lastInitError = messageOf(error); // set before any await: the window asks at once
    throw error;
  }
  const own = new VaultIndexer(vaultPath);
  indexer = own;
  try {
    await allClosed; // they may use the same file
    await own.initSchema();
    if (indexer === own) lastInitError = null; // before the sync: the window may already ask for the notes
    logger.info('Schema initialized, starting full sync...');
    const begun = performance.now();
    await own.fullSync();
    const ms = Math.round(performance.now() - begun);
    logger.info('Full sync complete in', ms, 'ms, status:', JSON.stringify(own.getStatus()));
  } catch (error) {
    if (indexer !== own) return false;
    lastInitError = withCode(error); // before any await: another vault may be opened meanwhile
    await closeVaultIndexer();
    throw error;
  }
  return indexer === own;
}

/** The database says "disk I/O error" also when the disk is full: only the code tells. */
const withCode = (error: unknown): string =>
  error instanceof Error && 'code' in error && !error.message.includes(String(error.code))
    ? `${String(error.code)}: ${error.message}`
    : messageOf(error);

/** Waits for all earlier indexes as well: two that open the same file at once find it locked. */
export function closeVaultIndexer(): Promise<void> {
  const closing = indexer;
  indexer = undefined;
  closed = Promise.allSettled([closed, closing?.close()]).then(() => {});
  return closed;
}
