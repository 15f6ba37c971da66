import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { beginWork, startGuard } from '../src/main/guard/guard';
import { appendDurably } from '../src/platform/session-files/append-durably';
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
  { notes: 1000, longConversationMB: 20, photosMB: 300, commandMs: 250, firstMs: 1500 },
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
  /** The size of a conversation that goes on before each command. */
  longConversationMB?: number;
  /** The size of all photos together. */
  photosMB?: number;
  /** For each further command, and for the first one after a start. */
  commandMs: number;
  firstMs: number;
}

async function measureVault(goal: Goal): Promise<Measurement[]> {
  const { notes, conversations = 0, backups = 0, commandMs, firstMs } = goal;
  const { longConversationMB = 0, photosMB = 0 } = goal;
  const vault = makeLargeVault(notes);
  putMany(join(vault, '.marigrove/sessions'), conversations, (number) =>
    Array.from(
      { length: 20 },
      (_, line) => `{"id":"${number}-${line}","text":"${'word '.repeat(50)}"}\n`,
    ).join(''),
  );
  putMany(join(vault, '.marigrove/backups'), backups, (number) => `${number} ${'word '.repeat(200)}`);
  putMany(join(vault, 'Photos'), photosMB / PHOTO_MB, () => randomBytes(PHOTO_MB * 1e6));
  const line = (id: number) => `{"id":"${id}","text":"${'word '.repeat(200)}"}\n`;
  const conversation = join(vault, '.marigrove/sessions/long.jsonl');
  const lines = Array.from({ length: longConversationMB * 1000 }, (_, id) => line(id));
  if (lines.length > 0) {
    mkdirSync(dirname(conversation), { recursive: true });
    writeFileSync(conversation, lines.join(''));
  }
  const goOn = () => lines.length > 0 && appendDurably(conversation, line(lines.push('')));
  await sleep(SETTLE_MS);
  const firstTimes: number[] = [];
  const times: number[] = [];
  const stalls: number[] = [];
  try {
    for (let start = 0; start < STARTS; start++) {
      const close = startGuard(vault);
      stalls.push(await longestStall(async () => firstTimes.push(await timeOfCommand())));
      for (let round = 0; round < ROUNDS; round++) {
        goOn();
        times.push(await timeOfCommand());
      }
      await close();
    }
  } finally {
    rmSync(vault, { recursive: true, force: true });
  }
  // The best of several, because other programs only add to it.
  const many = conversations > 0 && `, ${conversations} conversations and ${backups} backups`;
  const large = photosMB > 0 && `, a conversation of ${longConversationMB} MB and ${photosMB} MB of photos`;
  const own = many || large || '';
  const what = `with ${notes.toLocaleString('en')} notes${own}`;
  return [
    atMost(`The first command ${what}`, Math.min(...firstTimes), firstMs),
    atMost('Longest stall meanwhile', Math.min(...stalls), 16),
    atMost(`Each further one ${what}`, Math.min(...times), commandMs),
  ];
}

const PHOTO_MB = 3;

function putMany(folder: string, count: number, contentOf: (number: number) => string | Uint8Array): void {
  mkdirSync(folder, { recursive: true });
  const extension = { sessions: 'jsonl', Photos: 'jpg' }[basename(folder)] ?? 'md';
  for (let number = 0; number < count; number++) {
    writeFileSync(join(folder, `${number}.${extension}`), contentOf(number));
  }
}

/** Without the command itself. */
async function timeOfCommand(): Promise<number> {
  const started = performance.now();
  const endWork = await beginWork({ named: [], mayDeleteBackups: false });
  await endWork?.();
  return performance.now() - started;
}
