import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { beginWork, startGuard } from '../src/main/guard/guard';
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

const GOALS: Goal[] = [
  { notes: 1000, conversations: 3000, backups: 10_000, commandMs: 200, firstMs: 1500 },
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

interface Goal {
  notes: number;
  conversations?: number;
  backups?: number;
  /** For each further command, and for the first one after a start. */
  commandMs: number;
  firstMs: number;
}

async function measureVault(goal: Goal): Promise<Measurement[]> {
  const { notes, conversations = 0, backups = 0, commandMs, firstMs } = goal;
  const vault = makeLargeVault(notes);
  putMany(join(vault, '.marigrove/sessions'), conversations, (number) =>
    Array.from(
      { length: 20 },
      (_, line) => `{"id":"${number}-${line}","text":"${'word '.repeat(50)}"}\n`,
    ).join(''),
  );
  putMany(join(vault, '.marigrove/backups'), backups, (number) => `${number} ${'word '.repeat(200)}`);
  await sleep(SETTLE_MS);
  const firstTimes: number[] = [];
  const times: number[] = [];
  const stalls: number[] = [];
  try {
    for (let start = 0; start < STARTS; start++) {
      const close = startGuard(vault);
      stalls.push(await longestStall(async () => firstTimes.push(await timeOfCommand())));
      for (let round = 0; round < ROUNDS; round++) times.push(await timeOfCommand());
      await close();
    }
  } finally {
    rmSync(vault, { recursive: true, force: true });
  }
  // The best of several, because other programs only add to it.
  const own = conversations > 0 ? `, ${conversations} conversations and ${backups} backups` : '';
  const what = `with ${notes.toLocaleString('en')} notes${own}`;
  return [
    atMost(`The first command ${what}`, Math.min(...firstTimes), firstMs),
    atMost('Longest stall meanwhile', Math.min(...stalls), 16),
    atMost(`Each further one ${what}`, Math.min(...times), commandMs),
  ];
}

function putMany(folder: string, count: number, textOf: (number: number) => string): void {
  mkdirSync(folder, { recursive: true });
  const extension = folder.endsWith('sessions') ? 'jsonl' : 'md';
  for (let number = 0; number < count; number++) {
    writeFileSync(join(folder, `${number}.${extension}`), textOf(number));
  }
}

/** Without the command itself. */
async function timeOfCommand(): Promise<number> {
  const started = performance.now();
  const lookForLosses = await beginWork();
  await lookForLosses?.('ended');
  return performance.now() - started;
}
