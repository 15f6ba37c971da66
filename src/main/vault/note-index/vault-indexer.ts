import { join } from 'node:path';

import { fileIdentity, listFolder } from '../../../platform/files';
import { isDatabaseDamage } from '../../../platform/threads';
import { FAILURES, errorOf } from '../../../shared/failures';
import type { IndexStatus, NoteSearchResult, NoteSlice } from '../../../shared/types/notes';
import { log } from '../../logging/logger';
import { withSlashes } from '../files/vault-path';
import { startIndexThread } from './index-thread';
import type { NoteLookup, NoteTreeRow } from './note-index-types';
import { openNoteLookups, type NoteLookups } from './note-lookups';
import type { Row } from './outside-query';
import { createQueryRunner } from './query-runner';

const logger = log.scope('VaultIndexer');

export const indexPathOf = (vaultPath: string): string => join(vaultPath, '.marigrove', 'analytics.db');

/**
 * The index of one vault. A worker thread writes it, the main process runs small queries directly, and untrusted SQL
 * runs in a child process that can be killed. The index only caches what is in the notes: a damaged one is renamed and
 * rebuilt.
 */
export class VaultIndexer implements NoteLookup {
  readonly vaultPath: string;
  readonly dbPath: string;
  readonly #thread: ReturnType<typeof startIndexThread>;
  readonly #queries: ReturnType<typeof createQueryRunner>;
  /** Separate, because a slow statement of an agent must not hold up the window. */
  readonly #agentQueries: ReturnType<typeof createQueryRunner>;
  #lookups: NoteLookups | undefined;
  #file: string | undefined;
  #rebuilding: Promise<void> | undefined;
  isClosed = false;

  constructor(vaultPath: string) {
    this.vaultPath = vaultPath;
    this.dbPath = indexPathOf(vaultPath);
    this.#thread = startIndexThread({ vaultPath, dbPath: this.dbPath });
    this.#queries = createQueryRunner(this.dbPath);
    this.#agentQueries = createQueryRunner(this.dbPath);
  }

  /** True as soon as the tables exist, even before the first sync has finished. */
  get ready(): boolean {
    return this.#lookups !== undefined;
  }

  initSchema(): Promise<void> {
    return this.#rebuildIfDamaged(async () => {
      await this.#thread.ask('open');
      this.#openLookups();
    });
  }

  /** Syncs the index with all files of the vault. */
  fullSync(): Promise<void> {
    return this.#rebuildIfDamaged(() => this.#sync());
  }

  /**
   * Updates a note in the index if its file has changed, or always with `force`. A missing file is ignored, because
   * `deleteNote` handles it.
   */
  upsertNote(path: string, force = false): Promise<void> {
    return this.#rebuildIfDamaged(() => this.#thread.ask('upsert', inVault(path), force));
  }

  deleteNote(path: string): Promise<void> {
    return this.#rebuildIfDamaged(() => this.#thread.ask('remove', inVault(path)));
  }

  /** Stores the move of a file that is no note: the index does not have it. */
  addMove(oldPath: string, newPath: string): Promise<void> {
    return this.#rebuildIfDamaged(() => this.#thread.ask('addMove', oldPath, newPath));
  }

  /**
   * Where a file is now that lay at this path, at that time (epoch milliseconds) or most recently. Undefined when it was not
   * moved, or is gone.
   */
  async findMovedNote(path: string, since?: number): Promise<string | undefined> {
    if (!this.ready) return undefined;
    try {
      return await this.#thread.ask('findMoved', inVault(path), since);
    } catch (error) {
      this.#handleReadError(error);
      return undefined;
    }
  }

  /** Runs a SELECT of a window. It returns at most 200 rows, unless it has its own LIMIT. */
  query(sql: string, params: unknown[] = []): Promise<Row[]> {
    return this.#run(this.#queries, sql, params);
  }

  /** The same for a SELECT that a model wrote. */
  queryForAgent(sql: string, signal: AbortSignal): Promise<Row[]> {
    return this.#run(this.#agentQueries, sql, [], signal);
  }

  async #run(
    runner: ReturnType<typeof createQueryRunner>,
    sql: string,
    params: unknown[],
    signal?: AbortSignal,
  ): Promise<Row[]> {
    if (!this.ready) throw errorOf(FAILURES.indexNotReady);
    try {
      return await runner.run(sql, params, signal);
    } catch (error) {
      this.#checkForDamage(error);
      throw error;
    }
  }

  resolveNotePath(target: string): string | null {
    return this.#read((lookups) => lookups.resolveNotePath(target)) ?? null;
  }

  getMostUsedTags(count: number): string[] {
    return this.#read((lookups) => lookups.mostUsedTags(count)) ?? [];
  }

  async getNotesForTree(slice?: NoteSlice): Promise<NoteTreeRow[]> {
    try {
      return (await this.#lookups?.treeRows(slice)) ?? [];
    } catch (error) {
      this.#handleReadError(error);
      return [];
    }
  }

  /**
   * Quick open: the best matches among all notes, or those changed last for an empty query. Runs in the worker thread, so
   * that a large vault does not slow down the typing.
   */
  async findNotes(query: string, count: number, lastFolder?: string): Promise<NoteSearchResult[]> {
    if (!this.ready) return [];
    try {
      return await this.#thread.ask('findNotes', query, count, lastFolder);
    } catch (error) {
      this.#handleReadError(error);
      return [];
    }
  }

  getStatus(): IndexStatus {
    const { noteCount = 0, lastFullSync = null } = this.#read((lookups) => lookups.status()) ?? {};
    return { ready: this.ready, noteCount, lastFullSync, dbPath: this.dbPath };
  }

  /**
   * Whether another file lies at the path of the index, as after a disk was unplugged and came back, or none in a vault
   * that was restored without it.
   */
  isReplaced(): boolean {
    if (!this.ready) return false;
    const file = fileIdentity(this.dbPath);
    return file === undefined ? listFolder(this.vaultPath).length > 0 : file !== this.#file;
  }

  /** Can be called at any time. A running sync stops after its current batch. */
  async close(): Promise<void> {
    this.isClosed = true;
    await Promise.all([this.#closeReaders(), this.#thread.stop()]);
  }

  async #sync(): Promise<void> {
    const { failures, failureCount } = await this.#thread.ask('sync');
    for (const { path, message } of failures) logger.warn('upsertNote failed:', path, message);
    if (failureCount > failures.length) logger.warn('suppressing further upsert errors...');
    if (failureCount > 0) logger.warn('fullSync completed with', failureCount, 'errors');
  }

  /** Runs a query on the open index. Returns undefined on failure, for which every caller has a fallback. */
  #read<Answer>(ask: (lookups: NoteLookups) => Answer): Answer | undefined {
    try {
      return this.#lookups && ask(this.#lookups);
    } catch (error) {
      this.#handleReadError(error);
      return undefined;
    }
  }

  #handleReadError(error: unknown): void {
    if (!this.isClosed) logger.error('Reading the note index failed:', error);
    this.#checkForDamage(error);
  }

  async #rebuildIfDamaged(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (!isDatabaseDamage(error)) throw error;
      await this.#rebuild(error);
    }
  }

  /**
   * Checks the integrity of the index after a failed read, because an unusual statement can cause the same error as a
   * damaged file.
   */
  #checkForDamage(error: unknown): void {
    if (this.isClosed || !isDatabaseDamage(error)) return;
    this.#thread
      .ask('isSound')
      .then((isSound) => (isSound ? undefined : this.#rebuild(error)))
      .catch((failure) => {
        if (!this.isClosed) logger.error('Rebuilding the note index failed:', failure);
      });
  }

  #rebuild(cause: unknown): Promise<void> {
    this.#rebuilding ??= this.#startOver(cause).finally(() => {
      this.#rebuilding = undefined;
    });
    return this.#rebuilding;
  }

  async #startOver(cause: unknown): Promise<void> {
    await this.#closeReaders(); // some systems cannot rename an open file
    const kept = await this.#thread.ask('startOver');
    logger.warn('The note index was damaged and is built anew. The old one is kept as', kept, cause);
    this.#openLookups();
    await this.#sync();
  }

  #openLookups(): void {
    if (this.isClosed) return;
    this.#lookups = openNoteLookups(this.dbPath);
    this.#file = fileIdentity(this.dbPath);
  }

  async #closeReaders(): Promise<void> {
    this.#lookups?.close();
    this.#lookups = undefined;
    await Promise.all([this.#queries.close(), this.#agentQueries.close()]);
  }
}

const inVault = (path: string): string => withSlashes(path).replace(/^\/+/, '');
