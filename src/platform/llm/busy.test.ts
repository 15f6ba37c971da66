/*
 * Checks when a model call waits for its endpoint and when it gives up. `ask` runs one call
 * through `streamChat` against small local servers that refuse, cut or redirect the connection,
 * and the tests follow the wait through `onWaiting`. The last table drives `Patience` directly
 * with a fixed random number and a faked clock, so whole minutes of pauses pass at once.
 */
import { createServer as createSecureServer } from 'node:https';
import { connect, createServer, type AddressInfo } from 'node:net';

import { expect, onTestFinished, test, vi } from 'vitest';

import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { OWN_CERTIFICATE } from '../../../tests/support/own-certificate';
import { type PlayedAnswer, playServer } from '../../../tests/support/played-server';
import { EndpointBusy, Patience } from './busy';
import { type CallOptions, type ModelRecord, streamChat, textOfMessage } from './index';

const CONTEXT = { messages: [{ role: 'user' as const, content: 'Hello?', timestamp: 0 }] };
const MODEL = { id: 'm', name: 'm', api: 'openai-completions', provider: 'p', input: ['text'] } as const;

/**
 * Returns the message of the `done` event, which also carries failures: a failed or stopped call
 * comes back with its `stopReason` and does not throw. The options are spread last, so a test can
 * replace the key and the patience.
 */
async function ask(baseUrl: string, options: Partial<CallOptions>) {
  const model = { ...MODEL, baseUrl, maxTokens: 1000 } as unknown as ModelRecord;
  const patient = { apiKey: 'key-of-the-model', patienceMs: 60_000, ...options };
  for await (const event of streamChat(model, CONTEXT, patient)) {
    if (event.type === 'done') return event.message;
  }
  throw new Error('No message');
}

/**
 * The system picks the port and the server is closed again before the number is returned, so a
 * call to it is refused until a test listens there itself.
 */
const freePort = async () => {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
};

/**
 * The first data of a client that speaks HTTPS is its greeting, so the socket is gone before any
 * encryption is agreed on.
 */
const cuttingPort = async () => {
  const server = createServer((socket) => void socket.once('data', () => socket.destroy()));
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
};

const loginPort = async () => {
  const server = createSecureServer({ ...OWN_CERTIFICATE }, (_, response) => response.end('Log in'));
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
};

const loginPage = async (answer: PlayedAnswer) => `${(await playServer(answer)).address}/v1`;
const headers = { Location: 'http://login.test/?from=model' };
const body = '<!DOCTYPE html><title>Welcome to our hotel</title>';

// The addresses are functions because their servers register `onTestFinished`, which works only
// while a test is running.
test.each([
  ['nobody listens', async () => `http://localhost:${await freePort()}/v1`],
  ['the name is unknown', async () => 'http://model.invalid/v1'],
  ['the connection is cut before it is secure', async () => `https://localhost:${await cuttingPort()}/v1`],
  ['a login page answers with its own certificate', async () => `https://localhost:${await loginPort()}/v1`],
  ['a login page redirects to itself', () => loginPage({ status: 302, headers })],
  ['a login page answers in place of the model', () => loginPage({ type: 'text/html', body })],
  ['the network demands a login', () => loginPage({ status: 511, type: 'text/html', body })],
])('where nobody looks on, a call waits while %s, until it is stopped', async (_, address) => {
  const stop = new AbortController();
  const waits: boolean[] = [];
  const onWaiting = (isWaiting: boolean) => void waits.push(isWaiting);
  const answer = ask(await address(), { onWaiting, signal: stop.signal });
  await expect.poll(() => waits).toEqual([true]);
  stop.abort();
  expect((await answer).stopReason).toBe('aborted');
  // The stop ends the wait without a closing `false`; that is reported only when the model has
  // answered, as in the next test.
  expect(waits).toEqual([true]);
});

test('a call is answered once when the model can be reached, and no other failure is repeated', async () => {
  const model = await startModelEndpoint();
  onTestFinished(() => model.close());
  const port = await freePort();
  const waits: boolean[] = [];
  const onWaiting = (isWaiting: boolean) => void waits.push(isWaiting);
  const askThere = () => ask(`http://127.0.0.1:${port}/v1`, { apiKey: model.apiKey, onWaiting });
  const answer = askThere();
  await expect.poll(() => waits).toEqual([true]);

  // This relay opens the port that was closed until now, so the waiting call reaches the model at
  // its next try.
  const road = createServer((socket) => {
    const onward = connect(Number(new URL(model.url).port), '127.0.0.1');
    socket.pipe(onward).pipe(socket);
    // `pipe` does not pass errors on. Each side therefore closes the other, which carries the
    // reset of the second reply to the caller; an `error` event without a listener would end the
    // process.
    onward.on('error', () => socket.destroy());
    socket.on('error', () => onward.destroy());
  });
  road.listen(port, '127.0.0.1');
  onTestFinished(() => void road.close());
  model.reply('Good morning.', { text: 'Half', ending: 'reset' }, { status: 400, body: {} });
  expect(textOfMessage(await answer)).toBe('Good morning.');
  for (const stopReason of ['error', 'error']) expect((await askThere()).stopReason).toBe(stopReason);
  // Three requests for three calls: neither the answer that broke off half-way nor the status 400
  // was sent again, and neither was reported as waiting.
  expect([waits, model.requests.length]).toEqual([[true, false], 3]);
}, 15_000);

type Case = [
  name: string,
  failure: unknown,
  limitMs: number | undefined,
  random: number,
  pauses: number[],
  requestMs?: number,
];

// The pauses are in seconds. A person's call has 90 s: after 2 + 4 + 8 + 16 + 32 = 62 s the next
// pause of 60 s would end too late. With 30 s named by the endpoint and half of 2 s and 4 s on
// top, the pauses are 31 and 32 s, and a third of 34 s would end at 97 s.
test.each<Case>([
  ['of a person', new EndpointBusy(''), undefined, 0.999, [2, 4, 8, 16, 32]],
  ['of a task', new EndpointBusy(''), 300_000, 0.999, [2, 4, 8, 16, 32, 60, 60, 60]],
  ['whose gateway gives up after a minute', new EndpointBusy(''), undefined, 0.5, [1, 2], 60_000],
  ['whose gateway gives up after five', new EndpointBusy(''), undefined, 0.5, [1], 300_000],
  ['that was refused for a time', new EndpointBusy('', 30_000), undefined, 0.5, [31, 32]],
  ['that breaks the server', new EndpointBusy('', undefined, true), undefined, 0.5, [1]],
  ['of a person without a network', new Error('511'), undefined, 0.5, []],
  ['in a test', new EndpointBusy(''), 0, 0, []],
])(
  'a call %s pauses before its retries, and gives up',
  (_, failure, limitMs, random, pauses, requestMs = 0) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    vi.spyOn(Math, 'random').mockReturnValue(random);
    onTestFinished(() => void vi.restoreAllMocks());
    const patience = new Patience(limitMs);
    const seconds = [];
    for (let pauseMs; (pauseMs = patience.pauseAfter(failure)) !== undefined;) {
      seconds.push(Math.round(pauseMs / 1000));
      // The time of the failing request counts as well: with 60 s for each, the third pause would
      // begin at 1 + 60 + 2 + 60 = 123 s, beyond the limit.
      vi.advanceTimersByTime(pauseMs + requestMs);
    }
    expect(seconds).toEqual(pauses);
  },
);
