import { ensureMemoryDb, type MemoryDb } from '../store/memory-db';
import { type FoundMemories, searchStore, type SearchRequest } from './search-store';

/**
 * Child process that searches a large store. Memory-mapped reads halve the search time, but when another program cuts the
 * file short, as when copying a backup over it, such a read kills the process (SIGBUS).
 */
export type SearchAnswer = { found: FoundMemories } | { failure: string };

const MAPPED_BYTES = 2 ** 30;

process.on('disconnect', () => process.exit()); // the program has ended or has closed the store
let db: MemoryDb | undefined;

process.on('message', ({ query, embedding, options }: SearchRequest) => {
  let answer: SearchAnswer;
  try {
    db ??= openStore();
    answer = { found: searchStore(db, query, embedding, options) };
  } catch (error) {
    answer = { failure: String(error) };
  }
  process.send?.(answer, () => {}); // the program may have ended meanwhile
});

function openStore(): MemoryDb {
  const store = ensureMemoryDb(process.argv[2] ?? '', null);
  store.pragma(`mmap_size = ${MAPPED_BYTES}`);
  store.pragma('synchronous = NORMAL'); // only writes the recall counters
  return store;
}
