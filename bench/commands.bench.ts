import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { snapshotNotes, startNoteSnapshot } from '../src/main/snapshot/note-snapshot';
import { homeEnvironment } from '../tests/support/home-environment';
import { makeLargeVault } from './support/large-vault';
import { longestStall } from './support/longest-stall';
import { atMost, type Measurement } from './support/measurement';

/** In memory, where a flush takes no time: how long a disk needs for it says nothing about the program. */
const MEMORY = '/dev/shm';
const STARTS = 5;
const ROUNDS = 9;
/** Notes that have just been written are read once more. */
const SETTLE_MS = 4000;

const GOALS = [
  { notes: 300, commandMs: 10, firstMs: 100 },
  { notes: 10_000, commandMs: 150, firstMs: 700 },
  { notes: 50_000, commandMs: 800, firstMs: 2500 },
];

/** What it costs that no command of the agent takes a text for good: the notes are looked at before and after each. */
export default async function measure(): Promise<Measurement[]> {
  const home = mkdtempSync(join(existsSync(MEMORY) ? MEMORY : tmpdir(), 'home-'));
  Object.assign(process.env, homeEnvironment(home));
  const measurements: Measurement[] = [];
  for (const goal of GOALS) measurements.push(...(await measureVault(goal)));
  rmSync(home, { recursive: true, force: true });
  return measurements;
}

async function measureVault({ notes, commandMs, firstMs }: (typeof GOALS)[number]): Promise<Measurement[]> {
  const vault = makeLargeVault(notes);
  await sleep(SETTLE_MS);
  const firstTimes: number[] = [];
  const times: number[] = [];
  const stalls: number[] = [];
  try {
    for (let start = 0; start < STARTS; start++) {
      const close = startNoteSnapshot(vault);
      stalls.push(await longestStall(async () => firstTimes.push(await timeOfCommand())));
      for (let round = 0; round < ROUNDS; round++) times.push(await timeOfCommand());
      await close();
    }
  } finally {
    rmSync(vault, { recursive: true, force: true });
  }
  // The best of several, because other programs only add to it.
  const what = `with ${notes.toLocaleString('en')} notes`;
  return [
    atMost(`The first command ${what}`, Math.min(...firstTimes), firstMs),
    atMost('Longest stall meanwhile', Math.min(...stalls), 16),
    atMost(`Each further one ${what}`, Math.min(...times), commandMs),
  ];
}

/** Without the command itself. */
async function timeOfCommand(): Promise<number> {
  const started = performance.now();
  const lookForLosses = await snapshotNotes();
  await lookForLosses?.(true);
  return performance.now() - started;
}
