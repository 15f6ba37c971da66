/*
 * Fills a memory store with random texts and vectors, and runs the same kind of recall in two
 * ways: through the program's search, and as bare SQL on a connection of its own. `fillMemory` has
 * to come first, since the others need its tables and `changeNotes` finds memories by the ids it
 * gives, from `memory-0` on.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import Database from 'better-sqlite3';
import { load } from 'sqlite-vec';

import { findNotePath, setMemoryFsContext, writeNote } from '../../src/main/memory/notes/memory-notes';
import { runSearch } from '../../src/main/memory/search/search-runner';
import {
  ensureMemoryDb,
  getMemoryEntry,
  insertMemoryEntry,
  type MemoryDb,
} from '../../src/main/memory/store/memory-db';
import { newMemoryEntry } from '../../src/main/memory/store/memory-entry-utils';
import { memoryThread } from '../../src/main/memory/store/memory-thread';
import { ftsUpsert, insertVector } from '../../src/main/memory/store/vector-store';

const DIMENSIONS = 1536;
const TOPICS = 200;
const MODEL = 'made-up';

export interface Question {
  text: string;
  vector: Float32Array;
}

/** Makes a store of random memories about a few hundred topics, and a question that is close to one of them. */
export function fillMemory(vault: string, count: number): { db: MemoryDb; question: Question } {
  const db = ensureMemoryDb(vault, DIMENSIONS);
  const topics = Array.from({ length: TOPICS }, randomVector);
  // Topic values lie between -0.5 and 0.5, and the noise adds up to 0.4 either way. Vectors of one
  // topic thus differ, but stay closer to each other than to those of other topics.
  const near = (topic = 0) => {
    const noise = randomVector();
    return (topics[topic] ?? noise).map((value, index) => value + 0.8 * (noise[index] ?? 0));
  };
  const texts = Array.from({ length: count }, randomText);
  // One transaction for all memories, as a commit for each would make filling much slower.
  db.transaction(() => {
    texts.forEach((content, number) => {
      const id = `memory-${number}`;
      insertMemoryEntry(
        db,
        newMemoryEntry({
          id,
          content,
          category: 'general',
          source: 'user',
          created_at: 1,
          updated_at: number,
        }),
      );
      insertVector(db, id, near(number % TOPICS));
      ftsUpsert(db, id, content);
    });
  }).immediate();
  // Moves the log into the database file and empties it, so that measurements don't start with the
  // leftovers of filling.
  db.pragma('wal_checkpoint(TRUNCATE)');
  db.pragma('wal_autocheckpoint = 0'); // as in the program, whose memory thread runs the checkpoints
  // The words come from memory 777, so `count` has to be at least 778. Its topic is 777 % 200 =
  // 177, whereas the vector lies near topic 0.
  return { db, question: { text: texts[777]?.slice(0, 80) ?? '', vector: near() } };
}

export const recall = (db: MemoryDb, { text, vector }: Question) =>
  runSearch(db, { query: text, embedding: { vector, model: MODEL } });

export const listMemories = (db: MemoryDb) => memoryThread(db)('listItems');

/** Writes the notes of the first memories, then replaces a text in all of them, as an editor does. */
export function changeNotes(db: MemoryDb, vaultPath: string, count: number): string[] {
  const place = { vaultPath, memoryDirName: 'Memory' };
  setMemoryFsContext(place);
  return Array.from({ length: count }, (_, number) => {
    const entry = getMemoryEntry(db, `memory-${number}`);
    if (!entry) throw new Error('There are fewer memories');
    const note_path = findNotePath(place, entry, () => false);
    insertMemoryEntry(db, { ...entry, note_path });
    writeNote(vaultPath, { ...entry, note_path }, null);
    const path = join(vaultPath, note_path);
    // Written past the program, so the store still holds the old text when this returns.
    writeFileSync(path, readFileSync(path, 'utf8').replace(entry.content, 'Another text'));
    return path;
  });
}

/** The limit: the same queries without a program around them, on the calling thread. */
export function openPlainSearch(file: string): (question: Question) => void {
  const db = new Database(file);
  // Has to come before the statements are prepared: SQLite can't compile a query on the vector
  // table without its module.
  load(db);
  db.pragma(`mmap_size = ${2 ** 30}`);
  db.pragma('synchronous = NORMAL');
  const byVector = db.prepare<[Buffer], { entry_id: string }>(
    'SELECT entry_id, distance FROM memory_vectors WHERE embedding MATCH ? AND k = 24 ORDER BY distance',
  );
  const byText = db.prepare<[string], { entry_id: string }>(
    `SELECT m.entry_id, bm25(memory_fts) AS score FROM memory_fts JOIN memory_fts_map m ON m.rowid = memory_fts.rowid
     WHERE memory_fts MATCH ? ORDER BY score LIMIT 24`,
  );
  const rows = db.prepare('SELECT * FROM memory_entries WHERE id IN (SELECT value FROM json_each(?))');
  const count = db.prepare(
    'UPDATE memory_entries SET recall_count = recall_count + 1, last_recalled_at = ? WHERE id = ?',
  );
  return ({ text, vector }) => {
    // The buffer is passed whole, 1536 × 4 = 6144 bytes, which is right only for a vector that
    // doesn't share its buffer with others. The quotes make the text one FTS5 phrase; it consists
    // of letters, digits and spaces, so there is nothing to escape.
    const found = [...byVector.all(Buffer.from(vector.buffer)), ...byText.all(`"${text}"`)];
    // A set keeps the order of insertion: hits by vector come first, and a memory found both ways
    // counts once. Of at most 48 ids, the first six get their recall counted below.
    const ids = [...new Set(found.map(({ entry_id }) => entry_id))];
    rows.all(JSON.stringify(ids));
    db.transaction(() => ids.slice(0, 6).forEach((id) => count.run(Date.now(), id)))();
  };
}

const randomVector = (): Float32Array => Float32Array.from({ length: DIMENSIONS }, () => Math.random() - 0.5);

const randomText = (): string =>
  Array.from({ length: 28 }, () => Math.random().toString(36).slice(2, 8)).join(' ');
