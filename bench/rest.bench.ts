import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';

import { openApp } from '../tests/support/open-app';
import { copySampleVault } from '../tests/support/sample-vault';
import { openScreen } from '../tests/support/screen';
import type { Measurement } from './support/measurement';

const VIEWS = [
  'chat',
  'schedules',
  'inbox',
  'notes',
  'agent',
  'mcp',
  'tools',
  'skills',
  'dashboard',
  'memory',
  'channels',
  'showcase',
  'settings',
];
/** One hundredth of a processor core. */
const GOAL_MS = 10;
const PROGRAMS = 5;
/** Background work and decoration come to an end within half a minute. */
const SETTLE_MS = 35_000;
const MEASURED_MS = 20_000;
/** The kernel counts processor time in hundredths of a second. */
const TICK_MS = 10;

/** Processor time that the whole program takes in a second while nobody touches it. */
export default async function measure(): Promise<Measurement[]> {
  if (process.platform !== 'linux') return []; // reads the processor time from /proc
  const screen = await openScreen();
  const env = { DISPLAY: screen.display, MARIGROVE_INVISIBLE: '' };
  const waiting = [...VIEWS];
  const costs = new Map<string, number>();
  const measureWaiting = async () => {
    const app = await openApp({ vault: copySampleVault(), env });
    try {
      await sleep(SETTLE_MS); // the work that follows a start belongs to no view
      for (let view = waiting.shift(); view !== undefined; view = waiting.shift()) {
        await app.page.goto(`http://app.localhost/?view=${view}`);
        await sleep(SETTLE_MS);
        const before = processorTimeMs(app.pid);
        await sleep(MEASURED_MS);
        costs.set(view, (processorTimeMs(app.pid) - before) / (MEASURED_MS / 1000));
      }
    } finally {
      await app.close();
    }
  };
  console.log('  waiting until each view has come to rest, which takes some minutes');
  try {
    // Several programs side by side: it is their own processor time that counts.
    await Promise.all(Array.from({ length: PROGRAMS }, measureWaiting));
  } finally {
    screen.close();
  }
  return VIEWS.map((view) => {
    const figure = costs.get(view) ?? Infinity;
    return {
      what: `At rest: ${view}`,
      figure,
      unit: 'ms/s',
      goal: `≤ ${GOAL_MS} ms/s`,
      isMet: figure <= GOAL_MS,
    };
  });
}

/** User and system time of a process and of all below it. */
function processorTimeMs(root: number): number {
  const processes = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => {
      try {
        const fields = readFileSync(`/proc/${pid}/stat`, 'utf8')
          .replace(/^.*\) /, '')
          .split(' ');
        const [parent, user, system] = [1, 11, 12].map((index) => Number(fields[index])) as [
          number,
          number,
          number,
        ];
        return [{ pid: Number(pid), parent, ticks: user + system }];
      } catch {
        return []; // has ended meanwhile
      }
    });
  const sum = (pid: number): number =>
    processes
      .filter((process) => process.parent === pid)
      .reduce((total, process) => total + process.ticks + sum(process.pid), 0);
  const own = processes.find(({ pid }) => pid === root)?.ticks ?? 0;
  return (own + sum(root)) * TICK_MS;
}
