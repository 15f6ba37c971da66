/*
 * Runs the patient model calls against real local servers that fail in different ways. Small
 * helpers make the broken networks, `ask` drives the stream to its final message, and the `waits`
 * lists record when waiting was announced and when it ended. The tests separate failures that are
 * worth another call from those that must reach the caller at once.
 */
import { createServer as createSecureServer } from 'node:https';
import { connect, createServer, type AddressInfo } from 'node:net';

import { expect, onTestFinished, test, vi } from 'vitest';

import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { OWN_CERTIFICATE } from '../../../tests/support/own-certificate';
import { type PlayedAnswer, playServer } from '../../../tests/support/played-server';
import { completeChat, streamChat, textOfMessage } from '../../platform/llm';
import { buildCustomModel } from './model-access';
import { askPatiently, streamChatPatiently } from './wait-for-model';

const CONTEXT = { messages: [{ role: 'user' as const, content: 'Hello?', timestamp: 0 }] };

/**
 * Resolves with the message of the `done` event, also when that message reports an error or an
 * abort. Failures that lead to another try are held back by the generator and never get here.
 */
async function ask(
  baseURL: string,
  apiKey: string,
  onWaiting: (isWaiting: boolean) => void,
  signal?: AbortSignal,
) {
  const model = { ...buildCustomModel({ providerId: 'p', modelId: 'm' }), baseUrl: baseURL };
  // A function rather than a stream, because a stream that has failed is used up and each try
  // needs a new one.
  const call = () => streamChat(model, CONTEXT, { apiKey, signal });
  for await (const event of streamChatPatiently(call, signal, { onWaiting })) {
    if (event.type === 'done') return event.message;
  }
  throw new Error('No message');
}

/**
 * Lets the system choose a port, then gives it up again. Closing is awaited, so that nobody
 * listens there when the number is returned.
 */
const freePort = async () => {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
};

const cuttingPort = async () => {
  // With https the first data from the client is the start of the TLS handshake, so the connection
  // ends before any request is sent.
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
/**
 * Names under `.test` are reserved, so the redirect cannot lead to a real site.
 */
const headers = { Location: 'http://login.test/?from=model' };
const body = '<!DOCTYPE html><title>Welcome to our hotel</title>';

test.each([
  ['nobody listens', async () => `http://localhost:${await freePort()}/v1`],
  ['the name is unknown', async () => 'http://model.invalid/v1'],
  ['the connection is cut before it is secure', async () => `https://localhost:${await cuttingPort()}/v1`],
  ['a login page answers with its own certificate', async () => `https://localhost:${await loginPort()}/v1`],
  ['a login page redirects to itself', () => loginPage({ status: 302, headers })],
  ['a login page answers in place of the model', () => loginPage({ type: 'text/html', body })],
  ['the network demands a login', () => loginPage({ status: 511, type: 'text/html', body })],
])('it waits while %s, until it is stopped', async (_, address) => {
  const stop = new AbortController();
  const waits: boolean[] = [];
  const answer = ask(await address(), 'key-of-the-model', (isWaiting) => waits.push(isWaiting), stop.signal);
  // The wait is announced before the first pause of 2 seconds starts, so polling need not sit that
  // pause out.
  await expect.poll(() => waits).toEqual([true]);
  // The generator then calls once more with the aborted signal. It plans no pause after an abort,
  // so the `done` event of that call passes through.
  stop.abort();
  expect((await answer).stopReason).toBe('aborted');
});

test('it asks once when the model can be reached, and repeats no other failure', async () => {
  const model = await startModelEndpoint();
  onTestFinished(() => model.close());
  const port = await freePort();
  const address = `http://127.0.0.1:${port}/v1`;
  const waits: boolean[] = [];
  const answer = ask(address, model.apiKey, (isWaiting) => waits.push(isWaiting));
  await expect.poll(() => waits).toEqual([true]);

  // Forwards raw bytes to the model, so that the address that was dead a moment ago begins to work
  // while the call is waiting. `pipe` does not pass errors on, and a socket error without a
  // listener would be thrown; hence the two handlers, which also close the other side.
  const road = createServer((socket) => {
    const onward = connect(Number(new URL(model.url).port), '127.0.0.1');
    socket.pipe(onward).pipe(socket);
    onward.on('error', () => socket.destroy());
    socket.on('error', () => onward.destroy());
  });
  road.listen(port, '127.0.0.1');
  onTestFinished(() => void road.close());
  // One reply for each of three calls: a good answer after the wait, one that breaks off halfway,
  // and a refusal with status 400.
  model.reply('Good morning.', { text: 'Half', ending: 'reset' }, { status: 400, body: {} });
  expect(textOfMessage(await answer)).toBe('Good morning.');
  for (const stopReason of ['error', 'error']) {
    expect((await ask(address, model.apiKey, () => waits.push(true))).stopReason).toBe(stopReason);
  }
  // Three requests for three calls mean that neither failure was repeated, and the list would have
  // grown if one of them had begun to wait.
  expect([waits, model.requests.length]).toEqual([[true, false], 3]);
}, 15_000);

test('it waits for an endpoint that has too many calls, and not for one whose account is empty', async () => {
  // Takes away the random part of a pause, which can be up to 30 seconds. Together with a
  // `Retry-After` of 0 the tries follow each other without delay.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  const model = await startModelEndpoint();
  onTestFinished(() => model.close());
  const refusal = (status: number, message: string, seconds?: number) => ({
    status,
    headers: seconds === undefined ? undefined : { 'Retry-After': String(seconds) },
    body: { error: { message } },
  });
  const busy = refusal(429, 'Too many requests', 0);
  const waits: boolean[] = [];
  const answer = () => ask(model.url, model.apiKey, (isWaiting) => waits.push(isWaiting));
  model.reply(busy, busy, busy, busy, busy, 'Here I am.');
  expect(textOfMessage(await answer())).toBe('Here I am.');
  // Five refusals and one answer make six requests, but the wait is announced only once.
  expect([waits, model.requests.length]).toEqual([[true, false], 6]);

  // The same status 429, but the message tells of an empty account, so the error is handed on and
  // `waits` keeps its two entries.
  model.reply(refusal(429, 'You have no credit left'));
  expect((await answer()).errorMessage).toContain('no credit');
  expect(waits).toHaveLength(2);

  const record = { ...buildCustomModel({ providerId: 'p', modelId: 'm' }), baseUrl: model.url };
  // `askPatiently` learns of a failure from a rejected promise instead of a `done` event, and has
  // no callback for the wait.
  const whole = () => completeChat(record, CONTEXT, { apiKey: model.apiKey });
  model.reply(busy, busy, busy, busy, 'Judged.');
  expect(textOfMessage(await askPatiently(whole, new AbortController().signal))).toBe('Judged.');
});
