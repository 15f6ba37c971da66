/*
 * Checks the store on real database files: its upgrade, its vector and full-text rows, the time of
 * forgetting and a replaced file. The module keeps one open store, so a test that wants to open a
 * file again must close it first; otherwise ensureMemoryDb goes on with the connection it has.
 * Marks written by hand imitate what another program may have left.
 */
import { renameSync } from 'node:fs';

import Database from 'better-sqlite3';
import { beforeEach, expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { searchStore } from '../search/search-store';
import {
  closeMemoryDb,
  consumeMemoryRebuildFlag,
  deleteMemoryEntryRow,
  ensureMemoryDb,
  getMemoryEntry,
  insertMemoryEntry,
  listMemoryEntries,
  listPromptMemories,
  memoryPathOf,
  readForgottenAt,
  readMark,
  writeMark,
} from './memory-db';
import {
  computeContentHash,
  estimateTokenCount,
  newMemoryEntry,
  normalizeMemoryState,
} from './memory-entry-utils';
import { ftsSearch, ftsUpsert, insertVector, knnSearch } from './vector-store';

const entry = (id: string, changes = {}) =>
  newMemoryEntry({
    id,
    content: id,
    category: 'general',
    source: 'user',
    created_at: 1,
    updated_at: 1,
    ...changes,
  });

let vault: string;
// Vitest calls a function returned by beforeEach after the test, so closeMemoryDb is the clean-up
// here.
beforeEach(() => {
  vault = makeVault();
  return closeMemoryDb;
});

// The third value is the dimension expected, the fourth whether a rebuild is reported. 9000
// exceeds the limit of 8192, so toDims makes it null and 1536 stays. The last mark is not all
// digits and counts as missing, so the table is created with 8, which is no rebuild.
test.each([
  [null, null, '1536', false],
  [null, 4096, '4096', false],
  ['1536', null, '1536', false],
  ['1536', 1536, '1536', false],
  ['1536', 4096, '4096', true],
  ['1536', 9000, '1536', false],
  ['4] distance_metric=L2, x float[2', 8, '8', false],
])('a store for vectors of %j numbers and a model of %j', (stored, model, dims, isRebuilt) => {
  if (stored) {
    writeMark(ensureMemoryDb(vault, null), 'dims', stored);
    closeMemoryDb();
  }
  const db = ensureMemoryDb(vault, model);
  expect([readMark(db, 'dims'), consumeMemoryRebuildFlag()]).toEqual([dims, isRebuilt]);
  insertVector(db, 'a', Array(Number(dims)).fill(1));
  expect(consumeMemoryRebuildFlag()).toBe(false);
});

test('an open store gets another vector table, keeps its texts, and stays the same store', () => {
  const db = ensureMemoryDb(vault, 4);
  insertVector(db, 'a', [1, 0, 0, 0]);
  ftsUpsert(db, 'a', 'sqlite-vec 的 KNN 查询');
  expect(ensureMemoryDb(vault, 2)).toBe(db);
  expect([consumeMemoryRebuildFlag(), knnSearch(db, [1, 0], 5)]).toEqual([true, []]);
  expect(ftsSearch(db, 'knn').map(({ entryId }) => entryId)).toEqual(['a']);
  // The dimension stays at 2, so only the other metric can cause this rebuild.
  writeMark(db, 'vec_metric', 'l2');
  ensureMemoryDb(vault, 2);
  expect(consumeMemoryRebuildFlag()).toBe(true);
});

test('a store of the first version gets the newer columns', () => {
  ensureMemoryDb(vault, null);
  closeMemoryDb();
  const old = new Database(memoryPathOf(vault));
  // The row has no hash, no date of its text and invalid JSON. addMissingHashes fills the hash,
  // rowToEntry takes updated_at for the missing date, and the metadata reads as null.
  old.exec(`
    DROP TABLE memory_entries;
    CREATE TABLE memory_entries (id TEXT PRIMARY KEY, content TEXT NOT NULL, category TEXT NOT NULL,
      source TEXT NOT NULL, provenance TEXT, layer TEXT NOT NULL, score REAL NOT NULL, recall_count INTEGER NOT NULL,
      enabled INTEGER NOT NULL, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, last_recalled_at INTEGER,
      expires_at INTEGER, metadata TEXT);
    INSERT INTO memory_entries VALUES ('a', 'a', 'general', 'user', NULL, 'semantic', 0.5, 0, 1, 1, 1, NULL, NULL, '{broken');
  `);
  old.close();
  expect(listMemoryEntries(ensureMemoryDb(vault, null))).toEqual([
    entry('a', { content_hash: computeContentHash('a') }),
  ]);
});

test('vectors and texts are replaced, and found by what they hold', () => {
  const db = ensureMemoryDb(vault, 4);
  insertVector(db, 'a', [0, 0, 0, 1]);
  insertVector(db, 'a', [1, 0, 0, 0]);
  insertVector(db, 'b', [0.9, 0.1, 0, 0]);
  insertVector(db, 'c', [0, 1, 0, 0]);
  expect(knnSearch(db, [1, 0, 0, 0], 2).map(({ entryId }) => entryId)).toEqual(['a', 'b']);
  expect(knnSearch(db, [1, 0, 0, 0], 1e6)).toHaveLength(3);
  // A vector of the wrong length must fail without costing the one it was to replace, which the
  // next search still finds.
  expect(() => insertVector(db, 'a', [1, 2])).toThrow();
  expect(knnSearch(db, [1, 0, 0, 0], 1)).toMatchObject([{ entryId: 'a' }]);

  ftsUpsert(db, 'a', 'old text');
  ftsUpsert(db, 'a', '普通的笔记内容 "quoted" NOT a: b*');
  // NOT, the colon and the star count as plain characters of the text. 'old text' is gone with the
  // second ftsUpsert, and '普通' finds nothing although the text begins with it.
  const found = ['笔记内容', '笔记\0内容', '普通', 'old text', '"quoted" NOT a: b*', ' ', '(', '%'].map(
    (query) => ftsSearch(db, query).length,
  );
  expect(found).toEqual([1, 1, 0, 0, 1, 0, 0, 0]);
});

test('a memory that says something else or is switched off loses its vector and its text', () => {
  const db = ensureMemoryDb(vault, 2);
  const isIndexed = () => [knnSearch(db, [1, 0], 9).length, ftsSearch(db, 'green').length];
  const index = () => {
    insertVector(db, 'a', [1, 0]);
    ftsUpsert(db, 'a', 'green tea');
    return isIndexed();
  };
  insertMemoryEntry(db, entry('a', { content: 'green tea' }));
  expect(index()).toEqual([1, 1]);
  // Another category leaves the text as it was, so insertMemoryEntry does not call forgetDerived.
  insertMemoryEntry(db, entry('a', { content: 'green tea', category: 'todo' }));
  expect(isIndexed()).toEqual([1, 1]);
  insertMemoryEntry(db, entry('a', { content: 'black tea' }));
  expect(isIndexed()).toEqual([0, 0]);
  insertMemoryEntry(db, entry('a', { content: 'green tea' }));
  index();
  insertMemoryEntry(db, entry('a', { content: 'green tea', enabled: false }));
  expect(isIndexed()).toEqual([0, 0]);
  expect(getMemoryEntry(db, 'a')?.enabled).toBe(false);
});

test('a memory is forgotten when its new text was written, or now; the later time counts, but none ahead of now', () => {
  const db = ensureMemoryDb(vault, null);
  const start = Date.now();
  const forgottenBy = (change: () => void) => {
    // Each change starts from the same mark, so a result of 1000 means that nothing later was
    // recorded.
    writeMark(db, 'forgotten_at', '1000');
    change();
    const time = readForgottenAt(db);
    return time >= start && time <= Date.now() ? 'now' : time;
  };
  // The order matters, because each change meets the row that the one before left. 'b' is newer
  // than 2000, so its own date of 3000 counts; 'c' goes back to 2000, so the present does. A new
  // date for a row that is already off forgets nothing. 600 is newer than 500 but loses to the
  // mark of 1000.
  const changes = [
    [{ content_updated_at: 2000 }, 1000],
    [{ content_updated_at: 2000, state: 'stale' }, 1000],
    [{ content_updated_at: 3000, content: 'b' }, 3000],
    [{ content_updated_at: 2000, content: 'c' }, 'now'], // an older text is back
    [{ content_updated_at: 4000, content: 'd', enabled: false }, 'now'],
    [{ content_updated_at: 5000, content: 'd', enabled: false }, 1000],
    [{ content_updated_at: 5000, content: 'd' }, 1000],
    [{ content_updated_at: start * 2, content: 'e' }, 'now'],
    [{ content_updated_at: 500, content: 'f' }, 'now'],
    [{ content_updated_at: 600, content: 'g' }, 1000],
  ] as const;
  const found = changes.map(([change]) => forgottenBy(() => insertMemoryEntry(db, entry('a', change))));
  expect(found).toEqual(changes.map(([, expected]) => expected));
  expect(forgottenBy(() => deleteMemoryEntryRow(db, 'a'))).toBe('now');
});

test('a system prompt gets the pinned memories and the preferences, the newest first', () => {
  const db = ensureMemoryDb(vault, null);
  insertMemoryEntry(db, entry('a', { layer: 'pinned' }));
  insertMemoryEntry(db, entry('b', { category: 'preference', updated_at: 3 }));
  // Pinned and a preference at once: the second query of listPromptMemories leaves out pinned
  // rows, so 'c' comes once.
  insertMemoryEntry(db, entry('c', { category: 'preference', layer: 'pinned', updated_at: 2 }));
  insertMemoryEntry(db, entry('d', { layer: 'pinned', enabled: false }));
  insertMemoryEntry(db, entry('e'));
  expect(listPromptMemories(db).map(({ id }) => id)).toEqual(['b', 'c', 'a']);
});

test('hashes, token counts and states', () => {
  expect(computeContentHash('')).toBe('e3b0c44298fc1c14');
  expect(['', 'a', 'hello world', '用户偏好'].map(estimateTokenCount)).toEqual([0, 1, 3, 3]);
  expect(['', 'unknown', undefined, 'stale'].map(normalizeMemoryState)).toEqual([
    'active',
    'active',
    'active',
    'stale',
  ]);
});

test('memories are found although their recall counters cannot be written, as on a full disk', () => {
  const db = ensureMemoryDb(vault, 2);
  insertMemoryEntry(db, entry('tea'));
  insertVector(db, 'tea', [1, 0]);
  // Reads still work and writes fail, so the single problem is that of the counters and neither
  // search has failed.
  db.pragma('query_only = 1');
  const { hits, problems } = searchStore(db, 'tea', { vector: Float32Array.of(1, 0), model: 'words' });
  expect([hits.map(({ entryId }) => entryId), problems.length]).toEqual([['tea'], 1]);
});

test('another database that a sync service puts in the place of the open one is read as it came', () => {
  const fill = (folder: string, count: number) => {
    const db = ensureMemoryDb(folder, null);
    for (let id = 0; id < count; id++) insertMemoryEntry(db, entry(`${count}-${id}`));
    return db;
  };
  const elsewhere = makeVault();
  fill(elsewhere, 300);
  // Closing moves the write-ahead log into the file, so the rename below brings all 300 memories
  // along.
  closeMemoryDb();
  fill(vault, 5);
  renameSync(memoryPathOf(elsewhere), memoryPathOf(vault));
  // The log at this path still belongs to the store of five. It has to be removed after closing,
  // or its pages would get into the file of 300 when that is opened.
  closeMemoryDb();
  const db = ensureMemoryDb(vault, null);
  expect([db.pragma('integrity_check', { simple: true }), listMemoryEntries(db).length]).toEqual(['ok', 300]);
});
