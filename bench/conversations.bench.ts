/*
 * Times how conversation files are read, appended to, listed and brought into a page, each against
 * a bare version built from direct file calls and JSON.parse. The test files are written first:
 * one long conversation, and a folder of 1,000 short ones. The comparisons then run one after
 * another on these same files, so what one leaves behind, such as appended lines or new
 * modification times, is what the next one finds. The last figure is not a comparison but the
 * longest time the event loop was held up. The temporary folder is removed even when a step
 * throws.
 */
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout } from 'node:timers/promises';

import { list, open, openWindowOn } from './support/conversations';
import { atMost, compare, type Measurement } from './support/measurement';

/**
 * Created when the module is loaded and deleted at the end of measure, so measure can run once per
 * load.
 */
const data = mkdtempSync(join(tmpdir(), 'conversations-'));
const long = join(data, 'long.jsonl');
const folder = join(data, 'list');
const APPENDS = 20;

export default async function measure(): Promise<Measurement[]> {
  try {
    // The size is a count of words, not of bytes: writeConversation cuts each text to about 12,000
    // characters on average here, some 24 million for all 2,000 messages.
    writeConversation(long, 2000, 16_000);
    mkdirSync(folder);
    for (let n = 0; n < 1000; n++) writeConversation(join(folder, `${n}.jsonl`), 40, 6000);
    return await compareAll();
  } finally {
    rmSync(data, { recursive: true, force: true });
  }
}

async function compareAll(): Promise<Measurement[]> {
  const talk = await open(long);
  const record = { type: 'message', message: { role: 'user', content: 'y'.repeat(2000) } };
  // One append ahead of the comparisons, so that whatever only a first append does stays out of
  // the figures.
  await talk.append(record);
  const paths = () => readdirSync(folder).map((name) => join(folder, name));
  const measurements = [
    await compare('Read a conversation of 2,000 messages', {
      limit: () => linesOf(readFileSync(long)).map((line) => JSON.parse(line.toString())),
      program: () => open(long),
      goal: 1.5,
      rounds: 7,
    }),
    await compareTransferToPage(),
    await compare('Append a message, durably', {
      // Both sides add to the same file, APPENDS lines per call, and report the mean for one line.
      limit: () => meanTime(() => appendLine(long, JSON.stringify(record))),
      program: () => meanTime(() => talk.append(record)),
      goal: 2,
      rounds: 15,
    }),
    await compare('List 1,000 conversations that have changed', {
      limit: () => paths().map((path) => sumUp(readFileSync(path))),
      program: () => {
        // A listing before this one may have left valid summaries, so each round touches the files
        // again. The clock starts only afterwards, in timeOf.
        touch(paths());
        return timeOf(() => list(folder));
      },
      goal: 2,
    }),
    await compare('List them again', {
      // One stat per file is the least it takes to notice that nothing has changed.
      limit: () => paths().map((path) => statSync(path).mtimeMs),
      program: () => list(folder),
      goal: 2,
      rounds: 15,
    }),
  ];
  // The files were just listed unchanged; without this, the stall would be that of a listing from
  // cached summaries.
  touch(paths());
  return [
    ...measurements,
    atMost('Longest stall while all are listed', await longestStall(() => list(folder)), 16),
  ];
}

/** For the limit, the JSON text is ready, and the page only reads and parses it. */
async function compareTransferToPage(): Promise<Measurement> {
  const { page, conversation, ...shell } = await openWindowOn(long);
  const json = JSON.stringify(conversation);
  const file = join(data, 'conversation.json');
  const input = await page.waitForSelector('input');
  const measurement = await compare('Bring it into the page', {
    async limit() {
      writeFileSync(file, json);
      await input?.uploadFile(file);
      await page.evaluate(
        'document.querySelector("input").files[0].text().then((text) => void JSON.parse(text))',
      );
    },
    // The empty callback drops the result, as void does for the limit; otherwise evaluate would
    // also send the conversation back out of the page.
    program: () => page.evaluate('api.conversationGet("long").then(() => {})'),
    goal: 1.5,
    rounds: 9,
  });
  await shell.close();
  return measurement;
}

/** Changes the modification times, as if each file had been written to: cached summaries become invalid. */
function touch(paths: string[]): void {
  // The modification time is a random number of seconds below 1e9, so a file practically never
  // gets the same one twice.
  for (const path of paths) utimesSync(path, Date.now() / 1000, Math.random() * 1e9);
}

function writeConversation(path: string, messages: number, size: number): void {
  const words = Array.from({ length: size }, () => Math.random().toString(36).slice(2, 8)).join(' ');
  const text = `${words} 我们今天讨论笔记系统的设计与实现。`;
  const timestamp = new Date().toISOString();
  const lines: object[] = [{ type: 'session', version: 3, id: path, timestamp, cwd: data }];
  for (let n = 0; n < messages; n++) {
    // Takes a tail of random length. The Chinese sentence stands at the end of the text, so nearly
    // every message holds characters of several bytes.
    const content = [{ type: 'text', text: text.slice(-Math.random() * size * 1.5) }];
    const role = ['user', 'assistant', 'toolResult', 'assistant'][n % 4];
    const message = { role, content, ...(role === 'toolResult' && { toolCallId: `${n}` }) };
    // Each message names the one before it as its parent, which makes a single chain; message 0
    // names "-1", an id that no line has.
    lines.push({ type: 'message', id: `${n}`, parentId: `${n - 1}`, timestamp, message });
  }
  // The title comes last, so a reader has to get to the end of the file to find it.
  lines.push({ type: 'session_info', id: 't', parentId: `${messages - 1}`, timestamp, name: 'A talk' });
  writeFileSync(path, lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
}

/**
 * The slices share the memory of the input instead of copying it. Whatever follows the last
 * newline is left out: "a\nb\n" gives two lines, "a\nb" only the first.
 */
function linesOf(bytes: Buffer): Buffer[] {
  const lines: Buffer[] = [];
  for (let start = 0, end = 0; (end = bytes.indexOf('\n', start)) >= 0; start = end + 1) {
    lines.push(bytes.subarray(start, end));
  }
  return lines;
}

/** Reads the title and the newest message, and of the others only how they begin. */
function sumUp(bytes: Buffer): unknown[] {
  const lines = linesOf(bytes);
  // Latin-1 turns each byte into one character, so a cut after 200 bytes can't fall inside one.
  // The search relies on writeConversation putting the role first in the message, behind a few
  // short fields.
  const messages = lines.filter((line) => line.toString('latin1', 0, 200).includes('"message":{"role":"'));
  const others = lines.filter((line) => !messages.includes(line));
  return [messages.length, ...[...others, ...messages.slice(-1)].map((line) => JSON.parse(line.toString()))];
}

function appendLine(path: string, line: string): void {
  const file = openSync(path, 'a');
  writeSync(file, `${line}\n`);
  // Without the flush, the limit would be a write that may still sit in the system's cache, which
  // is no measure for a durable append.
  fsyncSync(file);
  closeSync(file);
}

async function timeOf(work: () => unknown): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}

const meanTime = async (work: () => unknown): Promise<number> =>
  (await timeOf(async () => {
    for (let n = 0; n < APPENDS; n++) await work();
  })) / APPENDS;

async function longestStall(work: () => unknown): Promise<number> {
  globalThis.gc?.(); // garbage collection during the measurement would count as a stall
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  // Lets the monitor's timer run before the work begins. The pause after the work lets a late
  // timer fire, so that a stall at the very end is still recorded.
  await setTimeout(20);
  await work();
  await setTimeout(5);
  delay.disable();
  // The monitor counts in nanoseconds: 16,000,000 becomes 16 ms.
  return delay.max / 1e6;
}
