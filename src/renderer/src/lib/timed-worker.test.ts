import { expect, test } from 'vitest';

import { makeTimedWorker } from './timed-worker';

/** Echoes each request, never answers "hang", and fails at "fail" or when it cannot start. */
class FakeWorker extends EventTarget implements Worker {
  onmessage: Worker['onmessage'] = null;
  onmessageerror = null;
  onerror: Worker['onerror'] = null;
  constructor(canStart: boolean) {
    super();
    this.postMessage(canStart ? 'ready' : 'fail');
  }
  postMessage(data: unknown) {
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
  const worker = makeTimedWorker<string>(() => new FakeWorker(++started > 1), 20);
  const asked = ['a', 'b', 'hang', 'c', 'fail', 'd', 'e'].map((request) => worker.ask(request));
  const answers = await Promise.allSettled(asked);
  const told = answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : 'failure'));
  expect(told).toEqual(['failure', 'b', undefined, 'c', 'failure', 'd', 'e']);
  expect(started).toBe(4);
});
