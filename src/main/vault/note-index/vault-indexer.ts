import { join } from 'node:path';

import type { ThreadError } from '../../../platform/threads';
import type { IndexStatus } from '../../../shared/types/notes';
import { log } from '../../logging/logger';
import { normalizeRelativePath } from '../note-figures';
import type { NoteLookup, NoteTreeRow } from '../note-index-types';
import { startIndexThread } from './index-thread';
import { openNoteLookups, type NoteLookups, type RecentNote } from './note-lookups';
import type { Row } from './outside-query';
import { createQueryRunner } from './query-runner';

const logger = log.scope('VaultIndexer');

export const indexPathOf = (vaultPath: string): string => join(vaultPath, '.marigrove', 'analytics.db');

/**
 * The index of one vault, from the moment it is made until it is closed. A thread writes it, the main process reads
 * small things directly, and statements from outside run in a process that can be ended. The notes are the truth: an
 * index that turns out to be damaged is put aside and made anew from them.
 */
export class VaultIndexer implements NoteLookup {
  readonly vaultPath: string;
  readonly dbPath: string;
  readonly #thread: ReturnType<typeof startIndexThread>;
  readonly #queries: ReturnType<typeof createQueryRunner>;
  #lookups: NoteLookups | undefined;
  #rebuilding: Promise<void> | undefined;
  #isClosed = false;

  constructor(vaultPath: string) {
    this.vaultPath = vaultPath;
    this.dbPath = indexPathOf(vaultPath);
    this.#thread = startIndexThread({ vaultPath, dbPath: this.dbPath });
    this.#queries = createQueryRunner(this.dbPath);
  }

  /** Set once the tables are there; their rows may still be on their way. */
  get ready(): boolean {
    return this.#lookups !== undefined;
  }

  initSchema(): Promise<void> {
    return this.#mending(async () => {
      await this.#thread.ask('open');
      this.#openLookups();
    });
  }

  /** Brings the index in line with every file of the vault. */
  fullSync(): Promise<void> {
    return this.#mending(() => this.#sync());
  }

  /** Indexes a note, unless it is as it was. One that is gone by now is left to its removal. */
  upsertNote(path: string, force = false): Promise<void> {
    return this.#mending(() => this.#thread.ask('upsert', normalizeRelativePath(path), force));
  }

  deleteNote(path: string): Promise<void> {
    return this.#mending(() => this.#thread.ask('remove', normalizeRelativePath(path)));
  }

  /** Runs a SELECT that a window or a model wrote. It gets 200 rows, unless it names a limit of its own. */
  async query(sql: string, params: unknown[] = [], signal?: AbortSignal): Promise<Row[]> {
    if (!this.ready) throw new Error('Database not initialized');
    try {
      return await this.#queries.run(sql, params, signal);
    } catch (error) {
      this.#lookInto(error);
      throw error;
    }
  }

  resolveNotePath(target: string): string | null {
    return this.#read((lookups) => lookups.resolveNotePath(target)) ?? null;
  }

  async getNotesForTree(): Promise<NoteTreeRow[]> {
    try {
      return (await this.#lookups?.treeRows()) ?? [];
    } catch (error) {
      this.#noteFailedRead(error);
      return [];
    }
  }

  recentNotes(limit: number): RecentNote[] {
    return this.#read((lookups) => lookups.recentNotes(limit)) ?? [];
  }

  getStatus(): IndexStatus {
    const { noteCount = 0, lastFullSync = null } = this.#read((lookups) => lookups.status()) ?? {};
    return { ready: this.ready, noteCount, lastFullSync, dbPath: this.dbPath };
  }

  /** Works at any moment. A sync that is running ends after the notes it has in hand. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([this.#closeReaders(), this.#thread.stop()]);
  }

  async #sync(): Promise<void> {
    const { failures, failureCount } = await this.#thread.ask('sync');
    for (const { path, message } of failures) logger.warn('upsertNote failed:', path, message);
    if (failureCount > failures.length) logger.warn('suppressing further upsert errors...');
    if (failureCount > 0) logger.warn('fullSync completed with', failureCount, 'errors');
  }

  /** Hands a question to the open index. Whoever asks has another way, or nothing to show, when there is no answer. */
  #read<Answer>(ask: (lookups: NoteLookups) => Answer): Answer | undefined {
    try {
      return this.#lookups && ask(this.#lookups);
    } catch (error) {
      this.#noteFailedRead(error);
      return undefined;
    }
  }

  #noteFailedRead(error: unknown): void {
    if (!this.#isClosed) logger.error('Reading the note index failed:', error);
    this.#lookInto(error);
  }

  async #mending(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (!isDamage(error)) throw error;
      await this.#rebuild(error);
    }
  }

  /** After a failed read. A strange statement can look like damage as well, so the index itself has the last word. */
  #lookInto(error: unknown): void {
    if (this.#isClosed || !isDamage(error)) return;
    this.#thread
      .ask('isSound')
      .then((isSound) => (isSound ? undefined : this.#rebuild(error)))
      .catch((failure) => {
        if (!this.#isClosed) logger.error('Rebuilding the note index failed:', failure);
      });
  }

  #rebuild(cause: unknown): Promise<void> {
    this.#rebuilding ??= this.#startOver(cause).finally(() => {
      this.#rebuilding = undefined;
    });
    return this.#rebuilding;
  }

  async #startOver(cause: unknown): Promise<void> {
    await this.#closeReaders(); // some systems move no file that is open
    const kept = await this.#thread.ask('startOver');
    logger.warn('The note index was damaged and is built anew. The old one is kept as', kept, cause);
    this.#openLookups();
    await this.#sync();
  }

  #openLookups(): void {
    if (!this.#isClosed) this.#lookups = openNoteLookups(this.dbPath);
  }

  async #closeReaders(): Promise<void> {
    this.#lookups?.close();
    this.#lookups = undefined;
    await this.#queries.close();
  }
}

const isDamage = (error: unknown): boolean =>
  /^SQLITE_(?:CORRUPT|NOTADB)/.test((error as Partial<ThreadError>).code ?? '');
