import { connect, createServer, type AddressInfo } from 'node:net';

import { expect, onTestFinished, test } from 'vitest';

import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { textOfMessage } from '../../platform/llm';
import { buildCustomModel } from './model-access';
import { streamChatWhenReachable } from './wait-for-model';

async function ask(
  baseURL: string,
  apiKey: string,
  onWaiting: (isWaiting: boolean) => void,
  signal?: AbortSignal,
) {
  const model = { ...buildCustomModel({ providerId: 'p', modelId: 'm' }), baseUrl: baseURL };
  const context = { messages: [{ role: 'user' as const, content: 'Hello?', timestamp: 0 }] };
  for await (const event of streamChatWhenReachable(model, context, { apiKey, signal }, onWaiting)) {
    if (event.type === 'done') return event.message;
  }
  throw new Error('No message');
}

const freePort = async () => {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
};

const cuttingPort = async () => {
  const server = createServer((socket) => void socket.once('data', () => socket.destroy()));
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
};

test.each([
  ['nobody listens', async () => `http://localhost:${await freePort()}/v1`],
  ['the name is unknown', async () => 'http://model.invalid/v1'],
  ['the connection is cut before it is secure', async () => `https://localhost:${await cuttingPort()}/v1`],
])('it waits while %s, until it is stopped', async (_, address) => {
  const stop = new AbortController();
  const waits: boolean[] = [];
  const answer = ask(await address(), 'key-of-the-model', (isWaiting) => waits.push(isWaiting), stop.signal);
  await expect.poll(() => waits).toEqual([true]);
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

  const road = createServer((socket) => {
    const onward = connect(Number(new URL(model.url).port), '127.0.0.1');
    socket.pipe(onward).pipe(socket);
    onward.on('error', () => socket.destroy());
    socket.on('error', () => onward.destroy());
  });
  road.listen(port, '127.0.0.1');
  onTestFinished(() => void road.close());
  model.reply('Good morning.', { text: 'Half', ending: 'reset' }, { status: 500, body: {} });
  expect(textOfMessage(await answer)).toBe('Good morning.');
  for (const stopReason of ['error', 'error']) {
    expect((await ask(address, model.apiKey, () => waits.push(true))).stopReason).toBe(stopReason);
  }
  expect([waits, model.requests.length]).toEqual([[true, false], 3]);
}, 15_000);
