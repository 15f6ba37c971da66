/*
 * Tests requests to a worker thread from the caller's end: the order of answers, errors and the
 * death of the thread. The worker is a small script written to a temporary folder and bundled, so
 * that real messages pass between two threads.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { Worker } from 'node:worker_threads';

import { afterAll, expect, test } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';
import { connectThread } from './thread-requests';

const folder = mkdtempSync(join(tmpdir(), 'threads-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
const entry = join(folder, 'entry.ts');
writeFileSync(
  entry,
  `import { answerRequests } from '${join(import.meta.dirname, 'thread-requests')}';
  answerRequests({
    later: (text) => new Promise((resolve) => setTimeout(resolve, 50, text)),
    now: (text) => text,
    fail: () => { throw Object.assign(new Error('No'), { code: 'E' }); },
    hang: () => new Promise(() => {}),
    die: () => process.exit(),
  });`,
);
const script = pathToFileURL(await bundleForNode(entry));

interface Tasks extends Record<string, (...args: never[]) => unknown> {
  later(text: string): Promise<string>;
  now(text: unknown): unknown;
  fail(): void;
  hang(): Promise<void>;
  die(): void;
}

test('each request gets its own answer, and everything that waits for a dead thread fails', async () => {
  const ask = connectThread<Tasks>(new Worker(script), 'Gone');
  const order: unknown[] = [];
  // "later" is asked first but takes 50 ms, so "now" overtakes it; answers are matched by id, not
  // by order.
  const requests = [ask('later', 'a'), ask('now', 'b')].map((answer) =>
    answer.then((text) => order.push(text)),
  );
  await Promise.all(requests);
  expect(order).toEqual(['b', 'a']);
  await expect(ask('fail')).rejects.toMatchObject({ message: 'No', code: 'E' });
  // Functions cannot be cloned, so `postMessage` throws before the request counts as pending.
  await expect(ask('now', () => {})).rejects.toThrow('could not be cloned');

  // In a worker, `process.exit` ends the thread and not the process. "hang" would otherwise stay
  // open forever.
  const pending = [ask('hang'), ask('die')].map((answer) => expect(answer).rejects.toThrow('Gone'));
  await Promise.all(pending);
  await expect(ask('now', 'c')).rejects.toThrow('Gone');
});
