/*
 * Sends requests through a queue to fake workers that answer, fail or hang, and counts how many
 * workers were started. The word passed to a fake worker's constructor decides how its start goes,
 * and each request decides its own outcome.
 */
import { expect, test, vi } from 'vitest';

import { makeTimedWorker } from './timed-worker';

/** Echoes each request, never answers "hang", and fails at "fail" or when it cannot start. */
class FakeWorker extends EventTarget implements Worker {
  onmessage: Worker['onmessage'] = null;
  onmessageerror = null;
  onerror: Worker['onerror'] = null;
  constructor(start: 'ready' | 'fail' | 'hang') {
    super();
    this.postMessage(start);
  }
  postMessage(data: unknown) {
    // Answers come later, as from a real worker: the handlers are set only after the constructor
    // or `postMessage` has returned.
    queueMicrotask(() => {
      if (data === 'fail') this.onerror?.(new ErrorEvent('error', { message: 'failed' }));
      else if (data !== 'hang') this.onmessage?.(new MessageEvent('message', { data }));
    });
  }
  terminate() {
    this.onmessage = this.onerror = null;
  }
}

test('a worker that fails or times out is followed by a new one', async () => {
  let started = 0;
  const worker = makeTimedWorker<string>(() => new FakeWorker(++started > 1 ? 'ready' : 'fail'), 20);
  const asked = ['a', 'b', 'hang', 'c', 'fail', 'd', 'e'].map((request) => worker.ask(request));
  const answers = await Promise.allSettled(asked);
  const told = answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : 'failure'));
  expect(told).toEqual(['failure', 'b', undefined, 'c', 'failure', 'd', 'e']);
  // The first fails at its start with "a", the second serves "b" and hangs, the third serves "c"
  // and fails, the fourth serves "d" and "e".
  expect(started).toBe(4);
});

test('when a worker does not start, the next request tries a new one', async () => {
  vi.useFakeTimers();
  let started = 0;
  const worker = makeTimedWorker<string>(() => new FakeWorker(++started > 1 ? 'ready' : 'hang'), 20);
  const answers = Promise.allSettled([worker.ask('a'), worker.ask('b')]);
  // The start has its own limit of 10 s; the 20 ms apply to answers.
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect((await answers).map(({ status }) => status)).toEqual(['rejected', 'fulfilled']);
});
