/*
 * Fills a store with memories and compares recall with a plain search for the same question. It
 * then takes the longest stalls during recall, during a listing and while changed notes are read
 * in. The entries of the returned array are awaited in order, so no two measurements overlap.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { takeInNotes } from '../src/main/memory/notes/take-in-notes';
import { longestStall } from './support/longest-stall';
import { atMost, compare, type Measurement } from './support/measurement';
import { changeNotes, fillMemory, listMemories, openPlainSearch, recall } from './support/memory';

const MEMORIES = 20_000;
const CHANGED_NOTES = 2000;

export default async (): Promise<Measurement[]> => {
  const vault = mkdtempSync(join(tmpdir(), 'memory-'));
  try {
    const { db, question } = fillMemory(vault, MEMORIES);
    const plain = openPlainSearch(db.name);
    await recall(db, question); // warm-up: starts the thread
    // The changes are prepared here but read in by the last measurement, so the recall figures
    // come before that work.
    const notes = changeNotes(db, vault, CHANGED_NOTES);
    return [
      await compare(`Recall among ${MEMORIES.toLocaleString('en')} memories`, {
        // Both sides go through secondTime, so neither is charged for refilling its page cache.
        limit: () => secondTime(() => plain(question)),
        program: () => secondTime(() => recall(db, question)),
        goal: 1.3,
        rounds: 15,
      }),
      atMost('Longest stall meanwhile', await longestStall(() => recall(db, question)), 16),
      atMost('Longest stall while all are listed', await longestStall(() => listMemories(db)), 16),
      atMost(
        `Longest stall while ${CHANGED_NOTES.toLocaleString('en')} changed notes are read in`,
        await longestStall(() => takeInNotes(db, notes)),
        50,
      ),
    ];
  } finally {
    rmSync(vault, { recursive: true, force: true });
  }
};

/** What one connection writes empties the page cache of the others, so that the first search after it is slow. */
async function secondTime(search: () => unknown): Promise<number> {
  await search();
  const started = performance.now();
  await search();
  return performance.now() - started;
}
