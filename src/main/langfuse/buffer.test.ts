/*
 * Tests of the event buffer, its shared instance and the HTTP client, from queueing to the signed
 * request. The buffer tests replace the client with a fake `ingest` and move a fake clock, so they
 * can check batch sizes, order after a refusal and the pause after repeated failures. The client
 * tests talk to real servers on the local machine and check the request that arrives and the
 * message of each kind of failure. Every buffer made by the helper is destroyed when its test
 * ends, which stops its timer.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { playServer, type PlayedAnswer } from '../../../tests/support/played-server';
import type { LangfuseConfig } from '../../shared/types/settings';
import { ensureLangfuseBufferInitialized, getLangfuseBuffer, LangfuseBuffer } from './buffer';
import { LangfuseClient } from './client';
import type { LangfuseEvent } from './types';

/**
 * The buffer tests pass their own client, so they never contact this host; the client tests
 * replace it with the address of their server.
 */
const config: LangfuseConfig = {
  enabled: true,
  host: 'http://127.0.0.1:9',
  publicKey: 'pk-lf-public',
  secretKey: 'my-own-secret',
};

const eventNumber = (number: number): LangfuseEvent => ({
  id: `e${number}`,
  type: 'span-create',
  timestamp: '',
  body: {},
});

/** A buffer with a fake server, which records the events of each request; `server.answer` is its next response. */
function bufferBefore(answer: (ids: string[]) => { errors: { id: string }[] }) {
  // One list of ids per request, noted before the answer is worked out, so failed requests count
  // too.
  const sent: string[][] = [];
  const server = { answer };
  const buffer = new LangfuseBuffer();
  onTestFinished(() => buffer.destroy());
  buffer.init(config, {
    async ingest(events) {
      const ids = events.map(({ id }) => id);
      sent.push(ids);
      return { successes: [], ...server.answer(ids) };
    },
  });
  // Both ends are included: `push(1, 49)` queues 49 events.
  const push = (from: number, to: number) => {
    for (let number = from; number <= to; number++) buffer.push(eventNumber(number));
  };
  return { buffer, sent, server, push };
}

const taken = () => ({ errors: [] });
/**
 * Thrown inside the async `ingest`, so the buffer sees a rejected promise, as after a network
 * error.
 */
const down = () => {
  throw new Error('down');
};

// `setTimeout` is not in the list and stays real, because the tests with a real server need the
// network to go on by itself.
beforeEach(() => void vi.useFakeTimers({ toFake: ['performance', 'Date', 'setInterval', 'clearInterval'] }));
afterEach(() => void vi.useRealTimers());

test('the fiftieth event sends all of them at once, fewer wait for the next tick', async () => {
  const { sent, push } = bufferBefore(taken);
  push(1, 49);
  expect(sent).toEqual([]);
  // Event 50 starts a flush that takes its batch before `push` returns, so event 51 finds an empty
  // queue and stays behind.
  push(50, 51);
  expect(sent.map((ids) => ids.length)).toEqual([50]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent[1]).toEqual(['e51']);
});

test('what the server refuses is sent again, before what came later', async () => {
  // The refusals are listed in reverse, to show that the order of the batch counts and not that of
  // the answer.
  const { buffer, sent, server, push } = bufferBefore(() => ({ errors: [{ id: 'e3' }, { id: 'e1' }] }));
  push(1, 4);
  const underWay = buffer.flush();
  // Arrives while the first four are under way, so the refused e1 and e3 have to be put in front
  // of it.
  push(5, 5);
  await underWay;
  server.answer = taken;
  await buffer.flush();
  expect(sent[1]).toEqual(['e1', 'e3', 'e5']);
});

test('what the server refuses twice is dropped, and does not hold up the others', async () => {
  const { buffer, sent, push } = bufferBefore((ids) => ({
    errors: ids.filter((id) => id < 'e2').map((id) => ({ id })),
  }));
  push(1, 1);
  // The first flush sends e1, the second repeats it, and the third finds the queue empty and sends
  // nothing.
  for (let flush = 1; flush <= 3; flush++) await buffer.flush();
  push(2, 2);
  await buffer.flush();
  expect(sent).toEqual([['e1'], ['e1'], ['e2']]);
});

test('five failures in a row drop the batch and open the circuit; one probe after a minute closes it', async () => {
  const { buffer, sent, server, push } = bufferBefore(down);
  push(1, 2);
  // Each of the first four failures puts both events back; the fifth reaches the threshold and
  // drops them.
  for (let failure = 1; failure <= 4; failure++) await buffer.flush();
  expect(buffer.getQueueSize()).toBe(2);
  await buffer.flush();
  expect(buffer.getQueueSize()).toBe(0);

  // From the fiftieth event on, each push tries to flush, but the open circuit returns early. The
  // queue stops at 200, so e1 to e50 fall out.
  push(1, 250);
  await vi.advanceTimersByTimeAsync(59_000);
  expect(sent).toHaveLength(5);
  expect(buffer.getQueueSize()).toBe(200);

  server.answer = taken;
  // The clock goes from 59 to 64 seconds and passes the tick at 60, the first one that is no
  // longer within the cooldown.
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent[5]?.[0]).toBe('e51'); // the oldest fifty were dropped
  // The probe took 50 of the 200 events and closed the circuit, so the next batch goes out without
  // waiting.
  await buffer.flush();
  expect(sent).toHaveLength(7);
});

test('the shared buffer starts once tracing is on and both keys are there', async () => {
  ensureLangfuseBufferInitialized({ ...config, enabled: false });
  ensureLangfuseBufferInitialized({ ...config, secretKey: '' });
  getLangfuseBuffer().push(eventNumber(1)); // dropped
  expect(getLangfuseBuffer().isInitialized()).toBe(false);
  expect(ensureLangfuseBufferInitialized(config)).toBe(getLangfuseBuffer());
  expect([getLangfuseBuffer().isInitialized(), getLangfuseBuffer().getQueueSize()]).toEqual([true, 0]);
  await getLangfuseBuffer().destroy();
});

test('a batch goes out as one signed request', async () => {
  const answer = { successes: [{ id: 'e1' }], errors: [] };
  const { address, requests } = await playServer({ status: 207, body: JSON.stringify(answer) });
  const client = new LangfuseClient({ ...config, host: `${address}/` });
  // An empty batch is answered without a request, which is why only one request is expected below.
  expect(await client.ingest([])).toEqual({ successes: [], errors: [] });
  expect(await client.ingest([eventNumber(1)])).toEqual(answer);
  expect(requests).toMatchObject([
    {
      method: 'POST',
      url: '/api/public/ingestion',
      headers: {
        'content-type': 'application/json',
        authorization: `Basic ${btoa('pk-lf-public:my-own-secret')}`,
      },
      body: JSON.stringify({ batch: [eventNumber(1)] }),
    },
  ]);
});

// Only status 207 with a list of errors is a success, so even 200 is a failure here.
test.each<[PlayedAnswer, string]>([
  [
    { status: 502, body: '<!DOCTYPE html><p>Oops' },
    'Langfuse ingestion failed: 502 Bad Gateway (HTML error page — upstream gateway/tunnel likely down)',
  ],
  [{ status: 200 }, 'Langfuse ingestion failed: 200 OK empty body'],
  [
    { status: 401, body: 'No user my-own-secret' },
    'Langfuse ingestion failed: 401 Unauthorized No user [REDACTED]',
  ],
  [{ status: 207, body: '{}' }, 'Langfuse ingestion failed: unexpected answer'],
])('the answer %j fails with %j', async (answer, message) => {
  const { address } = await playServer(answer);
  const client = new LangfuseClient({ ...config, host: address });
  await expect(client.ingest([eventNumber(1)])).rejects.toThrow(new Error(message));
});

test('a server that never answers hits the timeout, and an unreachable one fails', async () => {
  // Takes the request and never responds, so only the client's own timeout of 50 ms can end the
  // call.
  const server = createServer(() => {});
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  await expect(new LangfuseClient({ ...config, host }, 50).ingest([eventNumber(1)])).rejects.toThrow(
    /timeout/,
  );
  // `close` waits for open connections, so they are cut first. Afterwards nothing listens on the
  // port and the same host refuses.
  server.closeAllConnections();
  await new Promise((closed) => server.close(closed));
  await expect(new LangfuseClient({ ...config, host }).ingest([eventNumber(1)])).rejects.toThrow(
    'ECONNREFUSED',
  );
});
