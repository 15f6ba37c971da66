import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

import { isRecord } from '../../src/shared/values';
import { refuse, sendAnswer, type Answer } from './model/answer';
import { embed } from './model/embeddings';
import { findHistoryError } from './model/find-history-error';
import { ownAnswer } from './model/own-answers';
import { readRequest, type ModelRequest } from './model/request';

/**
 * A fake model with scripted answers, behind an OpenAI-compatible endpoint on this machine.
 *
 *   const model = await startModelEndpoint();
 *   model.reply('Hello!'); // the next question gets this
 *   model.reply({ toolCalls: [{ name: 'list_files', args: { path: '.' } }] }, 'There are two notes.');
 *   model.reply({ reasoning: 'Hm.', text: ['Hel', 'lo'], delayMs: 50, ending: 'reset' }); // breaks off after "Hello"
 *   model.reply({ status: 429, body: { error: { message: 'Slow down' } } });
 *   model.reply((request) => `You said: ${request.question}`);
 *   model.replyTo(/^你是对话标题生成器/, 'Garden plans'); // every request with such a system prompt or question
 *   await model.close();
 *
 * `reply` is for a person's questions. Background requests of the program (a title, a summary, a verdict) do not use up
 * these replies: they get a fitting default answer, or the one given to `replyTo`. Questions without a scripted reply
 * get a default answer, too.
 */
export interface ModelEndpoint {
  /** The base URL of a provider. */
  url: string;
  /** Requests without this key are refused. */
  apiKey: string;
  /** Every request that has arrived, oldest first. */
  requests: ModelRequest[];
  /** How many of them are still being answered. */
  readonly openRequests: number;
  reply(...replies: Reply[]): void;
  replyTo(texts: RegExp, reply: Reply): void;
  close(): Promise<void>;
}

export type Reply = Answer | ((request: ModelRequest) => Answer | Promise<Answer>);

const MODELS = [
  {
    id: 'played-large',
    name: 'Played Large',
    context_length: 128_000,
    architecture: { modality: 'text+image' },
  },
  { id: 'played-small', name: 'Played Small', context_length: 32_000, architecture: { modality: 'text' } },
  { id: 'played-embedding', name: 'Played Embedding', context_length: 8000 },
];

/** `delayMs` is the time before each piece of the answers that are not scripted. */
export async function startModelEndpoint({ delayMs = 0 } = {}): Promise<ModelEndpoint> {
  const apiKey = 'sk-played-0123456789abcdef';
  const requests: ModelRequest[] = [];
  const scripted: Reply[] = [];
  const rules: { texts: RegExp; reply: Reply }[] = [];

  const chooseReply = (request: ModelRequest): Reply => {
    const rule = rules.findLast(({ texts }) => texts.test(request.system) || texts.test(request.question));
    if (rule) return rule.reply;
    const own = ownAnswer(request);
    return (own.onTheSide ? undefined : scripted.shift()) ?? { delayMs, ...own.answer };
  };

  const answer = async (incoming: IncomingMessage, response: ServerResponse) => {
    const path = new URL(incoming.url ?? '/', 'http://localhost').pathname.replace(/^\/v1/, '');
    const body = incoming.method === 'POST' ? await json(incoming) : {};
    const request = readRequest(path, incoming.headers, isRecord(body) ? body : {});
    requests.push(request);
    response.on('close', () => {
      request.open = false;
      request.givenUp = !response.writableFinished;
    });
    if (incoming.headers.authorization !== `Bearer ${apiKey}`) {
      return refuse(response, { status: 401, body: { error: { message: 'Incorrect API key provided' } } });
    }
    if (path === '/models') return refuse(response, { status: 200, body: { data: MODELS } });
    if (path === '/embeddings') return refuse(response, { status: 200, body: embed(request.body) });
    if (path !== '/chat/completions') return refuse(response, { status: 404 });
    const historyError = findHistoryError(request.body.messages);
    if (historyError) return refuse(response, { status: 400, body: { error: { message: historyError } } });
    const reply = chooseReply(request);
    return sendAnswer(response, request, typeof reply === 'function' ? await reply(request) : reply);
  };

  const server = createServer((incoming, response) => {
    response.on('error', () => {}); // the client may disconnect at any moment
    answer(incoming, response).catch((error: Error) => {
      if (response.headersSent) response.destroy();
      else refuse(response, { status: 500, body: { error: { message: error.message } } });
    });
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;

  return {
    url: `http://127.0.0.1:${port}/v1`,
    apiKey,
    requests,
    get openRequests() {
      return requests.filter((request) => request.open).length;
    },
    reply: (...replies) => void scripted.push(...replies),
    replyTo: (texts, reply) => void rules.push({ texts, reply }),
    async close() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
