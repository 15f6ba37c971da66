import { openForUntrustedSql, type Row } from '../../src/main/vault/note-index/outside-query';
import { VaultIndexer as ProgramIndexer } from '../../src/main/vault/note-index/vault-indexer';

let newest: ProgramIndexer | undefined;

/** The program's index with a synchronous query: what its query process does, without the inter-process messages. */
export class VaultIndexer {
  readonly #indexer: ProgramIndexer;
  #queries: ReturnType<typeof openForUntrustedSql> | undefined;

  constructor(vaultPath: string) {
    this.#indexer = new ProgramIndexer(vaultPath);
    newest = this.#indexer;
  }

  initSchema = () => this.#indexer.initSchema();
  fullSync = () => this.#indexer.fullSync();
  upsertNote = (path: string, force: boolean) => this.#indexer.upsertNote(path, force);

  /** Queries through the query process, as a model does. */
  ask = (sql: string, signal?: AbortSignal) =>
    this.#indexer.queryForAgent(sql, signal ?? new AbortController().signal);

  query(sql: string, params: unknown[] = []): Row[] {
    const rows: Row[] = [];
    this.#queries ??= openForUntrustedSql(this.#indexer.dbPath);
    this.#queries.run(sql, params, (piece) => rows.push(...piece));
    return rows;
  }

  close() {
    this.#queries?.close();
    return this.#indexer.close();
  }
}

export const searchQuery = async (text: string, count: number) => newest?.findNotes(text, count);
