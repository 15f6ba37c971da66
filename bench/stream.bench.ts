/*
 * Streams a made-up answer of 5,000 deltas at about 1,000 per second into the program's window and
 * into a plain page driven through DevTools, and compares the two. Both pages run the same
 * recorder, which keeps the worst delay of a delta, the number of snapshots and the newest text.
 * `stream` drives either one through `Listener` and meanwhile measures the sending process itself.
 * The results come from three rounds, each of which streams to both.
 */
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';

import puppeteer from 'puppeteer-core';

import { findBrowser } from '../src/platform/desktop/system';
import { IPC_CHANNELS } from '../src/shared/ipc-channels';
import type { StreamChunkPayload } from '../src/shared/types/stream-events';
import { openWindow } from '../tests/support/open-window';
import { type Measurement, atMost, median } from './support/measurement';
import { until } from './support/until';

const ROUNDS = 3;
const DELTAS = 5_000;
const PER_SECOND = 1_000;
/**
 * 31 characters, of which the Chinese ones and the ellipsis take three bytes each in UTF-8: 41
 * bytes, times 5,000 is 205 KB.
 */
const DELTA = 'a few words more, 多几个字 and on… '; // 200 KB in the end

/** A window that receives each delta of an answer, followed by the whole message so far. */
interface Listener {
  tell(delta: StreamChunkPayload & { sent: number }, text: string): void;
  evaluate(expression: string): Promise<unknown>;
  close(): Promise<void>;
}

interface Figures {
  latestDeltaMs: number;
  snapshots: number;
  stallMs: number;
  cpuMs: number;
  memoryMb: number;
}

export default async (): Promise<Measurement[]> => {
  const rounds: { limit: Figures; program: Figures }[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Evaluated in order, and `stream` closes its listener, so the two windows are never open
    // together and don't disturb each other.
    rounds.push({ limit: await stream(await openLimit()), program: await stream(await openProgram()) });
  }
  const compared = (what: string, figure: keyof Figures, unit: string, goal: number): Measurement => {
    // The median of the ratios, not the ratio of the medians, so each round is compared with
    // itself: 1.1, 1.4 and 1.2 give 1.2. A limit of 0 gives Infinity or NaN, and both miss the
    // goal.
    const ratio = median(rounds.map(({ limit, program }) => program[figure] / limit[figure]));
    return {
      what,
      figure: median(rounds.map(({ program }) => program[figure])),
      unit,
      limit: median(rounds.map(({ limit }) => limit[figure])),
      ratio,
      goal: `≤ ×${goal}`,
      isMet: ratio <= goal,
    };
  };
  const latest = compared('latest of 5,000 deltas', 'latestDeltaMs', 'ms', 2);
  // Lost snapshots are taken from the worst round, since a median would hide a loss that happens
  // once.
  return [
    latest,
    atMost('the same', latest.figure, 16),
    atMost(
      'snapshots that got lost',
      DELTAS - Math.min(...rounds.map(({ program }) => program.snapshots)),
      0,
      '',
    ),
    compared('processor time of the main process', 'cpuMs', 'ms', 1.3),
    compared('memory that it takes more', 'memoryMb', 'MB', 1.2),
    compared('stalls of the main process, 99 of 100', 'stallMs', 'ms', 2),
  ];
};

async function stream(listener: Listener): Promise<Figures> {
  globalThis.gc?.();
  const loop = monitorEventLoopDelay({ resolution: 1 });
  const memoryBefore = memoryInUse();
  const cpuBefore = process.cpuUsage();
  let memory = memoryBefore;
  let text = '';

  loop.enable();
  const startedAt = now();
  for (let sent = 0; sent < DELTAS;) {
    // The clock decides how many deltas are due, because a sleep of 1 ms often takes longer. At
    // 12.4 ms 13 are due; if 11 have gone out, two follow at once, and the rate holds. The minimum
    // keeps a late turn from sending more than `DELTAS`.
    const due = Math.min(DELTAS, Math.ceil(((now() - startedAt) * PER_SECOND) / 1000));
    for (; sent < due; sent++) {
      text += DELTA;
      listener.tell(
        { sessionId: 's', assistantMessageId: 'm', seq: sent + 1, chunk: DELTA, sent: now() },
        text,
      );
    }
    // Keeps the peak, as a collection may free memory before the end. It starts at the first
    // value, so the growth is never negative.
    memory = Math.max(memory, memoryInUse());
    await sleep(1);
  }
  // The last events may still be on their way. Reading `seen` or closing the window earlier would
  // miss them.
  await until(
    'the page has the whole text',
    async () => (await listener.evaluate('seen.text.length')) === text.length,
  );
  loop.disable();

  const cpu = process.cpuUsage(cpuBefore);
  const { late, snapshots } = (await listener.evaluate('seen')) as { late: number; snapshots: number };
  await listener.close();
  return {
    latestDeltaMs: late,
    snapshots,
    stallMs: loop.percentile(99) / 1e6,
    cpuMs: (cpu.user + cpu.system) / 1000,
    memoryMb: (memory - memoryBefore) / 1e6,
  };
}

/** Not the resident set size (RSS), which mostly depends on what ran before. */
function memoryInUse(): number {
  const { heapUsed, external } = process.memoryUsage();
  return heapUsed + external;
}

/**
 * `performance.now()` alone counts from the start of each process. With the time origin added, it
 * can be compared with the page's clock, which the recorder reads the same way.
 */
const now = () => performance.timeOrigin + performance.now();
const snapshotOf = (text: string) => ({
  sessionId: 's',
  status: 'streaming' as const,
  message: { id: 'm', role: 'assistant' as const, createdAt: 1, parts: [{ type: 'text' as const, text }] },
});

/** Runs in the page. */
const RECORD_EVENTS = `
  seen = { late: 0, snapshots: 0, text: '' };
  hearDelta = ({ sent }) => { seen.late = Math.max(seen.late, performance.timeOrigin + performance.now() - sent); };
  hearSnapshot = ({ message }) => { seen.snapshots++; seen.text = message.parts[0].text; };
`;

async function openProgram(): Promise<Listener> {
  const shell = await openWindow();
  const { window, page } = shell;
  // The recorder assigns names without declaring them, which makes them globals of the page, so
  // later evaluations can read `seen`.
  await page.evaluate(
    `${RECORD_EVENTS} api.onAIStreamChunk(hearDelta); api.onConversationSnapshotUpdate(hearSnapshot);`,
  );
  return {
    tell(delta, text) {
      window.send(IPC_CHANNELS.AI_STREAM_CHUNK, delta);
      // The first snapshot has no predecessor that could have grown. Each later one names the text
      // that got longer and the piece added at its end.
      const growth =
        delta.seq === 1 ? undefined : { path: ['message', 'parts', 0, 'text'], added: delta.chunk };
      window.sendGrowing(IPC_CHANNELS.CONVERSATION_SNAPSHOT_UPDATE, 's', snapshotOf(text), growth);
    },
    evaluate: (expression) => page.evaluate(expression),
    close: () => shell.close(),
  };
}

/** The limit: plain DevTools calls into a page, which transfer only the added text. */
async function openLimit(): Promise<Listener> {
  const browser = await puppeteer.launch({
    executablePath: findBrowser(),
    pipe: true,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  const [page] = await browser.pages();
  if (!page) throw new Error('The browser has no page');
  const devtools = await page.createCDPSession();
  const first = JSON.stringify(snapshotOf(''));
  // The page keeps the newest snapshot in `last` and builds the next one from the added text. The
  // expression ends in an object that stays in the page; its `objectId` is what later calls use to
  // reach `delta` and `growth`.
  const { result } = await devtools.send('Runtime.evaluate', {
    expression: `${RECORD_EVENTS} last = ${first}; ({
      delta(text) { hearDelta(JSON.parse(text)) },
      growth(added) {
        const [{ text }] = last.message.parts;
        last = { ...last, message: { ...last.message, parts: [{ type: 'text', text: text + added }] } };
        hearSnapshot(last);
      },
    })`,
  });
  // Not awaited: waiting for each reply would tie the sending rate to the round trip.
  const call = (member: string, value: string) =>
    void devtools.send('Runtime.callFunctionOn', {
      objectId: result.objectId,
      functionDeclaration: `function (value) { this.${member}(value) }`,
      arguments: [{ value }],
    });
  return {
    tell(delta) {
      call('delta', JSON.stringify(delta));
      call('growth', delta.chunk);
    },
    evaluate: (expression) => page.evaluate(expression),
    close: () => browser.close(),
  };
}
