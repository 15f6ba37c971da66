/*
 * Runs `streamChat` and `completeChat` over HTTP against a local server whose behaviour each test
 * writes itself. `modelAt` starts that server and returns a model record that points to it;
 * `line`, `piece` and `stream` build what it sends, and `collect` gathers the events and the final
 * message. The server, the request bodies and the number of connections are shared by the tests
 * and reset after each one. Many tests count the bodies, since a retry shows up there as one more
 * request. A few tests at the side call `Watchdog` and `isUnreachable` without a server.
 */
import { once } from 'node:events';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { isConnectionLost, isUnreachable, Watchdog } from './connection';
import {
  completeChat,
  emptyAnswer,
  streamChat,
  textOfMessage,
  type AnswerEvent,
  type AssistantMessage,
  type ModelRecord,
} from './index';

const KEY = 'sk-secret-1234';
/**
 * Short enough for a test to wait for, and told to the user as 0.5 s.
 */
const SILENCE_MS = 500;

type Body = { messages: unknown[]; [field: string]: unknown };

let server: Server | undefined;
let bodies: Body[] = [];
let sockets = 0;

// Loaded by the first request, which may take longer than the silence limit of a test.
beforeAll(async () => {
  await import('undici');
});
// With 0 the random share of a pause vanishes, but a time that the endpoint names still counts:
// "retry in 5ms" pauses for 5 ms.
beforeEach(() => void vi.spyOn(Math, 'random').mockReturnValue(0)); // no retry has to wait
afterEach(() => {
  vi.restoreAllMocks();
  // Some tests leave their stream open on purpose, and `close` alone does not end a connection
  // that is still in use.
  server?.closeAllConnections();
  server?.close();
  bodies = [];
  sockets = 0;
});

/**
 * Starts the server of one test on a port that the system picks. `answer` gets the open reply and
 * the parsed request, and decides by itself whether and how to end the reply.
 */
async function modelAt(answer: (reply: ServerResponse, body: Body) => void): Promise<ModelRecord> {
  server = createServer((request, reply) => {
    let text = '';
    request.on('data', (bytes) => (text += String(bytes)));
    request.on('end', () => {
      const body = JSON.parse(text) as Body;
      // Stored before the answer is made, so `bodies.length` within `answer` counts the current
      // request too: it is 1 for the first one.
      bodies.push(body);
      answer(reply, body);
    });
  });
  server.on('connection', () => (sockets += 1));
  await new Promise<void>((resolve) => server?.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  // The port in the id and in the address sets this model apart from those of other servers, which
  // matters because the dialect of a model is remembered from one call to the next. The spaces and
  // slashes around the address are part of what the calls have to cope with.
  return {
    id: `model-${port}`,
    name: 'model',
    api: 'openai-completions',
    provider: 'test',
    baseUrl: ` http://127.0.0.1:${port}/v1// `,
    reasoning: false,
    input: ['text'],
    cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    contextWindow: 128_000,
    maxTokens: 16_000,
  };
}

/**
 * One server-sent event: the blank line at its end is what completes it, so a chunk without it has
 * not fully arrived.
 */
const line = (chunk: unknown) => `data: ${JSON.stringify(chunk)}\n\n`;
const piece = (delta: object, finish_reason: string | null = null) =>
  line({ choices: [{ index: 0, delta, finish_reason }] });
const DONE = 'data: [DONE]\n\n';

/**
 * Leaves the reply open and returns it, so that the caller can end it, break it or let it fall
 * silent. Each line is a write of its own.
 */
function stream(reply: ServerResponse, ...lines: string[]): ServerResponse {
  reply.writeHead(200, { 'content-type': 'text/event-stream; charset=utf-8' });
  for (const text of lines) reply.write(text);
  return reply;
}

function streamWhole(reply: ServerResponse, ...lines: string[]): void {
  stream(reply, ...lines, DONE);
  reply.end();
}

const context = { messages: [{ role: 'user' as const, content: 'Hi', timestamp: 0 }] };

/**
 * Reads a stream to its end. `onEvent` runs before the next event is asked for, so a stop given
 * there takes effect between two events. The `done` event has to be the last one, and `text` joins
 * only the text blocks, without reasoning and calls.
 */
async function collect(
  model: ModelRecord,
  options: {
    signal?: AbortSignal;
    silenceLimitMs?: number;
    temperature?: number;
    takenIds?: Set<string>;
    onEvent?: (event: AnswerEvent) => void;
  } = {},
): Promise<{ events: AnswerEvent[]; message: AssistantMessage; text: string }> {
  const events: AnswerEvent[] = [];
  for await (const event of streamChat(model, context, { apiKey: KEY, ...options })) {
    events.push(event);
    options.onEvent?.(event);
  }
  const last = events.at(-1);
  if (last?.type !== 'done') throw new Error('no message');
  const text = last.message.content.map((block) => (block.type === 'text' ? block.text : '')).join('');
  return { events, message: last.message, text };
}

/**
 * Each endpoint first sends "Hel" and "lo" and then does what its last entry says. `told` is
 * matched with the error message, and `text` is what must be left of the answer.
 */
const brokenEndpoints: [name: string, told: RegExp, text: string, act: (reply: ServerResponse) => void][] = [
  [
    'falls silent',
    /^Network silence: the model has sent nothing for 0.5 s\. Try again, or choose another model\.$/,
    'Hello',
    () => {},
  ],
  [
    'sends only keep-alives',
    /^Network silence/,
    'Hello',
    (reply) => {
      // A line that begins with a colon is a comment in an event stream. It keeps the connection
      // busy but says nothing of the answer, so the silence limit of 500 ms must still run out
      // although something arrives every 20 ms.
      const timer = setInterval(() => reply.write(': still here\n\n'), 20);
      reply.on('close', () => clearInterval(timer));
    },
  ],
  [
    'resets the connection',
    /^Network connection lost in the middle .*Send the message again\. \([A-Z_]+\)$/,
    'Hello',
    (reply) => setTimeout(() => reply.destroy(), 20),
  ],
  ['ends too early', /^Network connection lost in the middle .* again\.$/, 'Hello', (reply) => reply.end()],
  [
    'sends half a line',
    /^Network connection lost in the middle .* again\.$/,
    'Hello',
    (reply) => reply.end('data: {"choices":[{"delta"'),
  ],
  [
    'reports an error',
    /reported an error: overloaded$/,
    'Hello',
    (reply) => reply.end(line({ error: { message: 'overloaded' } })),
  ],
  [
    'sends an error event',
    /reported an error: busy/,
    'Hello',
    (reply) => reply.end('event: error\ndata: busy\n\n'),
  ],
  [
    'sends an endless line',
    /answer without end/,
    'Hello',
    (reply) => reply.end(`data: ${'x'.repeat(5_000_000)}`),
  ],
  [
    'filters the answer',
    /^Provider finish_reason: content_filter$/,
    'Hello',
    (reply) => reply.end(piece({}, 'content_filter')),
  ],
];

test.each(brokenEndpoints)('an endpoint that %s is reported correctly', async (_name, told, text, act) => {
  const model = await modelAt((reply) => {
    stream(reply, piece({ content: 'Hel' }), piece({ content: 'lo' }));
    act(reply);
  });
  // Only the cases about silence get the short limit. In the others a slow machine could otherwise
  // turn the expected failure into a silence.
  const answer = await collect(model, told.source.includes('silence') ? { silenceLimitMs: SILENCE_MS } : {});
  expect(answer.message).toMatchObject({ stopReason: 'error', errorMessage: expect.stringMatching(told) });
  expect(answer.text).toBe(text);
});

/**
 * Refusals that come before any part of an answer. The text must be the same on both ways: in the
 * message of `streamChat`, and in the error that `completeChat` throws.
 */
const refusals: [name: string, told: string, act: (reply: ServerResponse) => void][] = [
  [
    'a refused key, never quoted',
    '401 Unauthorized: Incorrect API key provided: [REDACTED]',
    (reply) => reply.writeHead(401).end(`{"error":"Incorrect API key provided: ${KEY}"}`),
  ],
  [
    'a login page',
    "There is a web page at this address, and no model. Check the provider's API endpoint; it often ends in /v1.",
    (reply) => reply.writeHead(200, { 'content-type': 'text/html' }).end('<html>\n  Please sign in\n</html>'),
  ],
  [
    'a refusal with the status of success',
    `The endpoint reported an error: ${'login fail, '.repeat(16)}[REDACTED]`,
    (reply) => {
      // Sixteen repeats of 12 characters put the key behind 192 others, at the very end of a long
      // message, where it must still be replaced as a whole.
      const status_msg = `${'login fail, '.repeat(16)}${KEY}`;
      reply.end(JSON.stringify({ base_resp: { status_code: 1004, status_msg } }));
    },
  ],
  ['a status without a body', '501 Not Implemented', (reply) => reply.writeHead(501).end()],
  ['a status without a name', '599: Worn out', (reply) => reply.writeHead(599).end('Worn out')],
  [
    'what the provider behind a router has answered',
    '403 Forbidden: Not in your region',
    (reply) => {
      // The router's own message says nothing useful; the reason lies in a JSON text within its
      // JSON, and that inner message is the one to be told.
      const raw = '{"error":{"message":"Not in your region"}}';
      reply.writeHead(403).end(JSON.stringify({ error: { message: 'Provider error', metadata: { raw } } }));
    },
  ],
];

test.each(refusals)('%s', async (_name, told, act) => {
  const model = await modelAt(act);
  expect((await collect(model)).message).toMatchObject({
    stopReason: 'error',
    errorMessage: told,
    content: [],
  });
  await expect(completeChat(model, context, { apiKey: KEY })).rejects.toThrow(told);
});

test('an answer that nobody has seen is not said to be kept when it breaks off', async () => {
  const model = await modelAt((reply) => {
    stream(reply, piece({ content: 'Half' }));
    setTimeout(() => reply.destroy(), 20);
  });
  // A patience of 0 rules out the retry that would otherwise follow a lost connection. The message
  // must not speak of the middle of an answer, as it does for `streamChat`, because `completeChat`
  // shows nobody the half it has received.
  await expect(completeChat(model, context, { apiKey: KEY, patienceMs: 0 })).rejects.toThrow(
    /^Network connection lost\. Try again\. \([A-Z_]+\)$/,
  );
});

test('a stream that holds an error in place of an answer tells it, though it ends as usual', async () => {
  // The chunk has neither an `error` field nor choices, so `AnswerBuilder.add` takes nothing from
  // it. Its message must still reach the user once the stream has ended without an answer.
  const error = { object: 'error', message: 'The model crashed', code: 500 };
  const { message } = await collect(await modelAt((reply) => streamWhole(reply, line(error))));
  expect(message.errorMessage).toBe('The endpoint sent no answer: The model crashed');
});

test('a network error names its cause', async () => {
  const model = await modelAt(() => {});
  server?.close();
  // Gives the server time to let go of its port, so that the request is refused and not accepted
  // by a server that is about to close.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect((await collect(model)).message.errorMessage).toMatch(/^Network request failed: .*ECONNREFUSED/);
});

test('without a key no request leaves', async () => {
  const model = await modelAt(() => {});
  // A key of nothing but spaces counts as none, and the empty list below shows that the call
  // failed before anything was sent.
  await expect(completeChat(model, context, { apiKey: ' ' })).rejects.toThrow(
    'No API key is set for this model',
  );
  expect(bodies).toEqual([]);
});

// The pieces of one answer in their usual order. The usage comes after the finish reason in a
// chunk with an empty list of choices, and the call must end at the closing mark, since the server
// never ends the reply.
test('an answer with reasoning, text, calls and usage', async () => {
  const model = await modelAt((reply) =>
    stream(
      reply,
      piece({ role: 'assistant', content: '', reasoning_content: 'Let me ' }),
      piece({ reasoning_content: 'see.' }),
      piece({ content: '好' }),
      piece({ content: '的' }),
      piece({ tool_calls: [{ index: 0, id: 'a', function: { name: 'read', arguments: '' } }] }),
      piece({ tool_calls: [{ index: 0, function: { arguments: '{"path":' } }] }),
      piece({ tool_calls: [{ index: 0, function: { arguments: '"x.md"}' } }] }),
      piece({ tool_calls: [{ index: 1, id: 'b', function: { name: 'list', arguments: '' } }] }, 'tool_calls'),
      line({
        choices: [],
        usage: { prompt_tokens: 90, completion_tokens: 10, prompt_tokens_details: { cached_tokens: 64 } },
      }),
      DONE, // and the connection stays open
    ),
  );
  const { events, message } = await collect(model);
  // Both calls have lost their `partialArgs`, as their arguments could be parsed; the empty text
  // of the second one stands for no arguments. The 64 cached tokens are fewer than the 90 of the
  // prompt and so are part of them: the total is 90 + 10 = 100.
  expect(message).toEqual({
    role: 'assistant',
    api: 'openai-completions',
    provider: 'test',
    model: model.id,
    endpoint: expect.stringMatching(/^[\da-f]{8}$/),
    content: [
      { type: 'thinking', thinking: 'Let me see.', returnAs: 'reasoning_content' },
      { type: 'text', text: '好的' },
      { type: 'toolCall', id: 'a', name: 'read', arguments: { path: 'x.md' } },
      { type: 'toolCall', id: 'b', name: 'list', arguments: {} },
    ],
    usage: expect.objectContaining({ input: 90, output: 10, cacheRead: 64, totalTokens: 100 }),
    stopReason: 'toolUse',
    timestamp: expect.any(Number),
  });
  // Empty pieces give no event: the first chunk has an empty content, and each call begins with
  // empty arguments, so `toolcall_start` comes without a delta.
  expect(events.map((event) => ('delta' in event ? `${event.type} ${event.delta}` : event.type))).toEqual([
    'thinking_delta Let me ',
    'thinking_delta see.',
    'text_delta 好',
    'text_delta 的',
    'toolcall_start',
    'toolcall_delta {"path":',
    'toolcall_delta "x.md"}',
    'toolcall_start',
    'done',
  ]);
  expect(bodies[0]).toMatchObject({ max_tokens: 16_000, stream_options: { include_usage: true } });
  expect(bodies[0]).not.toHaveProperty('temperature');
});

// Tags may be cut anywhere between two pieces. A tag counts only before the answer has begun: a
// second block right after the first is joined to it, while a tag behind the first word of the
// answer stays text. "</th " with its space is no closing tag and remains in the reasoning.
test.each<[pieces: string[], thinking: string, text: string]>([
  [['<think>\nHm', '.\n</think>\n\nHello'], '\nHm.\n', 'Hello'],
  [['\n<th', 'ink>a < b </', 'th </thi', 'nk>', '\n', '\nHello</think>'], 'a < b </th ', 'Hello</think>'],
  [['<think>Never clo', 'sed</th'], '', 'Never closed</th'], // or people would see no answer
  [['<think>a</think>\n', '\n<thi', 'nk>b</think>Hello'], 'a\n\nb', 'Hello'],
  [['<thin', 'g> <think>'], '', '<thing> <think>'],
  [['<think></think>', 'Hello'], '', 'Hello'],
])('of the content %j only the answer is text', async (pieces, thinking, text) => {
  const model = await modelAt((reply) =>
    streamWhole(reply, ...pieces.map((content) => piece({ content })), piece({}, 'stop')),
  );
  const { message, text: said } = await collect(model);
  const thought = message.content.map((block) => (block.type === 'thinking' ? block.thinking : ''));
  expect([thought.join(''), said]).toEqual([thinking, text]);

  // Sends the answer back as history. Only the request matters here, so it makes no difference how
  // this second call ends.
  await completeChat(model, { messages: [message] }, { apiKey: KEY }).catch(() => {});
  // Reasoning that came in tags goes back in tags, in front of the text. In the case of the
  // unclosed tag it has become the answer, and goes back as plain text.
  const back = thinking ? `<think>${thinking}</think>\n\n${text}` : text;
  expect(bodies.at(-1)?.messages).toEqual(text ? [{ role: 'assistant', content: back }] : []);
});

// The first answer is streamed as text and divided only at its end, which teaches that this model
// begins in its thoughts. The second is then divided while it streams. The third has no tag: it is
// streamed as reasoning, repeated as text at its end, and the lesson is withdrawn, so the fourth
// is plain text again.
test('reasoning that has only a closing tag is known from the second answer on, until an answer has none', async () => {
  const answers = ['Hm.\n</think>\n\nHello', 'Hm.\n</think>\n\nHello', 'Hello', 'Hello', '<'];
  const model = await modelAt((reply) => {
    // Cuts before each "<", so that the closing tag arrives in a piece of its own: "Hm.\n" first
    // and then the tag with the rest.
    const [start = '', ...rest] = (answers.shift() ?? '').split(/(?=<)/);
    streamWhole(reply, ...[start, ...rest].map((content) => piece({ content })), piece({}, 'stop'));
  });
  const streamed: string[] = [];
  // Each request takes one answer from the list, so the loop also relies on no call being
  // repeated.
  while (answers.length > 0) {
    const { events, text } = await collect(model);
    const deltas = events.flatMap((event) =>
      'delta' in event ? `${event.type.replace('_delta', '')} ${event.delta}` : [],
    );
    streamed.push([...deltas, text].join(' | '));
  }
  expect(streamed).toEqual([
    'text Hm.\n | text </think>\n\nHello | Hello',
    'thinking Hm.\n | text Hello | Hello',
    'thinking Hello | text Hello | Hello',
    'text Hello | Hello',
    'text < | <',
  ]);
});

test('an endpoint that begins to separate the reasoning itself is understood', async () => {
  // The first answer teaches that the model begins in its thoughts. In the second, the separate
  // field must cancel this for the content that follows; "Hello" has no closing tag and would
  // otherwise be streamed as reasoning.
  const answers = [
    [piece({ content: 'Hm.\n</think>\n\nHello' })],
    [piece({ reasoning_content: 'Hm.' }), piece({ content: 'Hello' })],
  ];
  const model = await modelAt((reply) => streamWhole(reply, ...(answers.shift() ?? []), piece({}, 'stop')));
  for (let round = 0; round < 2; round++) {
    const { message } = await collect(model);
    expect(message.content).toMatchObject([{ thinking: 'Hm.' }, { text: 'Hello' }]);
  }
});

test('an endpoint that sends no stream, or does not call it one, is understood', async () => {
  const message = { role: 'assistant', content: 'Hello' };
  const whole = JSON.stringify({ choices: [{ index: 0, message, finish_reason: 'stop' }] }, null, 2);
  // None of the replies names a content type, so only the body can tell what it is: JSON spread
  // over several lines, the same behind blank lines, or a single event.
  for (const reply of [whole, `\n\n${whole}`, piece({ content: 'Hello' }, 'stop')]) {
    const model = await modelAt((response) => response.end(reply));
    const { text, message: answer } = await collect(model);
    expect([text, answer.errorMessage]).toEqual(['Hello', undefined]);
  }
});

test('a refusal by the model itself is its answer', async () => {
  const model = await modelAt((reply) => streamWhole(reply, piece({ refusal: 'I cannot do that.' }, 'stop')));
  expect((await collect(model)).text).toBe('I cannot do that.');
});

test('a stop closes the connection and keeps the text so far', async () => {
  let closed: Promise<unknown> | undefined;
  const model = await modelAt((reply) => {
    closed = once(reply, 'close');
    // Both pieces leave in one write and may arrive together. The stop comes after the first
    // event, and "two" must not be added even if it is already there.
    stream(reply, piece({ content: 'one' }) + piece({ content: 'two' }));
  });
  const stopping = new AbortController();
  const answer = await collect(model, { signal: stopping.signal, onEvent: () => stopping.abort() });
  expect(answer.message).toMatchObject({ stopReason: 'aborted', errorMessage: 'Request was aborted' });
  expect(answer.text).toBe('one');
  // Waits for the server's side of the connection: if the client kept it open, the test would run
  // into its time limit.
  await closed;
});

test('a listener that walks away closes the connection', async () => {
  let closed: Promise<unknown> | undefined;
  const model = await modelAt((reply) => {
    closed = once(reply, 'close');
    stream(reply, piece({ content: 'one' }));
  });
  // Leaving the loop ends the generator early, without a signal to stop; its cleanup has to close
  // the connection all the same.
  for await (const _ of streamChat(model, context, { apiKey: KEY })) break;
  await closed;
});

test('the next calls use the same connection', async () => {
  const model = await modelAt((reply) => {
    streamWhole(reply, piece({ content: 'Hello' }, 'stop'));
  });
  for (let calls = 0; calls < 5; calls += 1) await collect(model);
  expect(sockets).toBeLessThan(3); // the second call may come before the first connection is free
});

test('a field that an endpoint refuses is left out, from then on', async () => {
  const model = await modelAt((reply, body) => {
    // Names one field per refusal, so the call has to learn three times: three refused requests
    // and one that succeeds make 4. The second call leaves everything out from the start and adds
    // only one, which makes 5. For the limit, the hint gives the name to use in its place.
    const refused = ['temperature', 'stream_options', 'max_tokens'].find((field) => field in body);
    const hint = refused === 'max_tokens' ? 'use max_completion_tokens' : '';
    if (refused) reply.writeHead(400).end(`{"error":"Unknown field ${refused}: ${hint}"}`);
    else streamWhole(reply, piece({ content: 'Hello' }, 'stop'));
  });
  expect((await collect(model, { temperature: 0.3 })).text).toBe('Hello');
  expect(bodies).toHaveLength(4);
  expect(bodies[0]).toMatchObject({ temperature: 0.3 });
  expect(bodies.at(-1)).toMatchObject({ max_completion_tokens: 16_000 });
  expect((await collect(model, { temperature: 0.3 })).text).toBe('Hello');
  expect(bodies).toHaveLength(5);
});

// The first request, without a temperature, is held back while a second one learns that the
// temperature is refused. The late success of the first must not overwrite this, so the last call
// leaves the field out at once.
test('what a request has learnt outlasts the answer to one that was sent before it', async () => {
  let answerFirst = () => {};
  const model = await modelAt((reply, body) => {
    const answer = () => streamWhole(reply, piece({ content: 'Hello' }, 'stop'));
    if ('temperature' in body) reply.writeHead(400).end('{"error":"Unknown field temperature"}');
    else if (bodies.length === 1) answerFirst = answer;
    else answer();
  });
  const first = collect(model);
  // The first request must have arrived before the second call begins; otherwise the server would
  // hold back the wrong one.
  await expect.poll(() => bodies).toHaveLength(1);
  await collect(model, { temperature: 0.3 });
  answerFirst();
  await first;
  await collect(model, { temperature: 0.3 });
  expect(bodies.map((body) => 'temperature' in body)).toEqual([false, true, false, false]);
});

test.each<[name: string, lose: (reply: ServerResponse) => void]>([
  ['its connection is lost', (reply) => setTimeout(() => reply.destroy(), 20)],
  ['its stream ends', (reply) => reply.end()],
  ['its server is overloaded', (reply) => reply.end(line({ error: { code: 503 } }))],
])('when %s half-way, an answer that nobody has seen is asked for again', async (_name, lose) => {
  // The reasoning and "Tea " of the broken attempt must be dropped: if they were kept, the result
  // would begin with "Tea " twice. The bodies show that `completeChat` asks for a stream too, also
  // on its second try.
  const model = await modelAt((reply) => {
    if (bodies.length > 1) streamWhole(reply, piece({ content: 'Tea notes' }, 'stop'));
    else lose(stream(reply, piece({ reasoning_content: 'Hm.' }), piece({ content: 'Tea ' })));
  });
  expect(textOfMessage(await completeChat(model, context, { apiKey: KEY }))).toBe('Tea notes');
  expect(bodies.map((body) => body.stream)).toEqual([true, true]);
});

// These refusals name the field `max_tokens`, but complain about the length of this one request.
// It is repeated without the limit, and nothing is remembered: the third request, which belongs to
// the second call, carries the 16,000 again. A field that the endpoint does not know is left out
// for good.
test.each([
  'This maximum context length is 8192 tokens, you asked for 9000: reduce max_tokens',
  'input length and `max_tokens` exceed context limit: 190000 + 16000 > 200000',
  "'max_tokens' or 'max_completion_tokens' is too large: 16000. The maximum context length is 8192 tokens",
])('only the request that was too long goes out without a limit for the answer: %s', async (message) => {
  const model = await modelAt((reply, body) => {
    const isTooLong = bodies.length === 1 && 'max_tokens' in body;
    if (isTooLong) reply.writeHead(400).end(JSON.stringify({ error: { message } }));
    else streamWhole(reply, piece({ content: 'Hello' }, 'stop'));
  });
  for (const text of ['Hello', 'Hello']) expect((await collect(model)).text).toBe(text);
  expect(bodies.map((body) => body.max_tokens)).toEqual([16_000, undefined, 16_000]);
});

test('an endpoint that refuses empty objects gets none', async () => {
  const model = await modelAt((reply, body) => {
    const isEmpty = JSON.stringify(body.tools).includes('"properties":{}');
    const message = 'function_declarations[0].parameters.properties: should be non-empty for OBJECT type';
    // This endpoint wraps its error in a list, and the reason has to be found there as well.
    if (isEmpty) reply.writeHead(400).end(JSON.stringify([{ error: { code: 400, message } }]));
    else reply.end(JSON.stringify({ choices: [{ message: { content: 'OK' }, finish_reason: 'stop' }] }));
  });
  const free = { type: 'object', properties: {}, description: 'Filters' };
  const tools = [
    { name: 'list', description: '', parameters: { type: 'object' } },
    { name: 'find', description: '', parameters: { type: 'object', properties: { by: free } } },
  ];
  expect(await completeChat(model, { ...context, tools }, { apiKey: KEY })).toMatchObject({
    stopReason: 'stop',
  });
  // After the refusal, a tool without parameters is sent with no schema at all, and a free object
  // becomes a string whose description asks for JSON, so the model can still fill it in.
  const properties = { by: { type: 'string', description: 'Filters (JSON)' } };
  expect(bodies.at(-1)?.tools).toEqual([
    { type: 'function', function: { name: 'list', description: '' } },
    {
      type: 'function',
      function: { name: 'find', description: '', parameters: { type: 'object', properties } },
    },
  ]);
});

/**
 * The last entry tells whether the same request may be sent again. A named time decides before the
 * words do: "quota and billing" with 5 ms is repeated, while an account without credit and without
 * a time is not. "6m0.5s" makes 360,500 ms and "2 minutes" makes 120,000 ms, both beyond the 90 s
 * that a call has by default. Once a piece of the answer has been shown, nothing is repeated.
 */
const busy: [name: string, act: (reply: ServerResponse) => void, isRepeated: boolean][] = [
  ['a full queue', (reply) => reply.writeHead(429, { 'retry-after': '0' }).end('Slow down'), true],
  ['an overload', (reply) => reply.writeHead(529).end(), true],
  ['a gateway whose server is silent', (reply) => reply.writeHead(504).end('<html>'), true],
  ['a connection that closes before an answer', (reply) => reply.destroy(), true],
  ['a stream that ends before its first word', (reply) => stream(reply).end(), true],
  ['an error event', (reply) => streamWhole(reply, line({ error: { code: 503, message: 'busy' } })), true],
  [
    'a limit that names its end',
    (reply) => reply.writeHead(429).end('quota and billing, retry in 5ms'),
    true,
  ],
  ['an empty account', (reply) => reply.writeHead(429).end('insufficient_quota'), false],
  ['an empty account in Chinese', (reply) => reply.writeHead(429).end('余额不足,请充值'), false],
  ['a break of minutes', (reply) => reply.writeHead(429).end('Please try again in 6m0.5s.'), false],
  ['a break of whole minutes', (reply) => reply.writeHead(429).end('Please try again in 6m.'), false],
  ['a break in words', (reply) => reply.writeHead(429).end('Retry after 2 minutes'), false],
  ['a long break', (reply) => reply.writeHead(429, { 'retry-after': '3600' }).end(), false],
  [
    'the middle of an answer',
    (reply) => streamWhole(reply, piece({ content: 'x' }), line({ error: { code: 503 } })),
    false,
  ],
];

test.each(busy)('after %s the model is asked again, if that can help', async (_name, act, isRepeated) => {
  const model = await modelAt((reply) => {
    // Fails three times and then answers, so a repeated call makes 4 requests and a final failure
    // leaves 1.
    if (bodies.length < 4) act(reply);
    else streamWhole(reply, piece({ content: 'Hello' }, 'stop'));
  });
  const answer = await collect(model);
  expect([bodies.length, answer.message.stopReason]).toEqual(isRepeated ? [4, 'stop'] : [1, 'error']);
});

// Half a tag is held back and gives no event, so nobody has seen anything and the request may be
// sent again. An empty answer with a finish reason is complete, although its connection breaks
// afterwards.
test.each([
  ['that held back half a tag begins anew', piece({ content: '<thi' }), 2, 'Hello'],
  ['that is complete and empty is not paid again', piece({ content: '' }, 'stop'), 1, ''],
])('an answer whose connection is lost and %s', async (_name, begin, requests, text) => {
  const model = await modelAt((reply) => {
    if (bodies.length > 1) return streamWhole(reply, piece({ content: 'Hello' }, 'stop'));
    stream(reply, begin);
    setTimeout(() => reply.destroy(), 20);
  });
  const answer = await collect(model);
  expect([bodies.length, answer.text, answer.message.stopReason]).toEqual([requests, text, 'stop']);
});

test('a request that breaks the server is sent only once more', async () => {
  const model = await modelAt((reply) => reply.writeHead(500).end('no template'));
  const { message } = await collect(model);
  // The second failure with the status 500 is final, even though there is time left for more
  // tries.
  expect([bodies.length, message.errorMessage]).toEqual([2, '500 Internal Server Error: no template']);
});

test.each([
  ['elsewhere', 'https://api.example.com/v1', true],
  ['on this computer', 'http://localhost:11434/v1', false],
])('after a change of network, silence from a model %s ends soon: %j %s', (_, address, isGivenUp) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const watchdog = new Watchdog(address);
  onTestFinished(watchdog.end);
  watchdog.restartTimeout(600_000);
  // Moves only the clock and fires no timer, as when a computer sleeps. The 180 s that follow are
  // well within the limit of 600 s, so an abort can come only from noticing the jump. A model on
  // this computer does not depend on the network, and its call goes on.
  vi.setSystemTime(Date.now() + 3_600_000); // the lid was closed for an hour
  vi.advanceTimersByTime(180_000);
  expect(watchdog.signal.aborted).toBe(isGivenUp);
  expect(isConnectionLost(watchdog.signal.reason)).toBe(isGivenUp); // so it may be sent again
});

test('a network that demands a login is no answer of the model, also for a summary', () => {
  const refusal = '511 Network Authentication Required';
  // The status may stand behind the prefix of a summary, but a 511 somewhere in the text of
  // another refusal does not count.
  const errors = [refusal, `Compact API error: ${refusal}`, '400 Bad Request: 511 tools'];
  expect(errors.map(isUnreachable)).toEqual([true, true, false]);
});

test('a refusal that has another reason is told at once', async () => {
  const model = await modelAt((reply) => reply.writeHead(400).end('no such model'));
  expect((await collect(model)).message.errorMessage).toBe('400 Bad Request: no such model');
  expect(bodies).toHaveLength(1);
});

/**
 * Fields that are undefined vanish when the chunk is turned into JSON, so the endpoint really
 * leaves them out.
 */
const call = (
  id: string | undefined,
  index: number | undefined,
  name: string | undefined,
  args: unknown,
) => ({
  tool_calls: [{ id, index, function: { name, arguments: args } }],
});

// A piece without a name continues a call even if its id is new, and a piece with a name continues
// one only if the id is the same. The arguments of the second call are empty, "null", or JSON
// written twice, and all of these mean an empty object.
test.each([
  [
    'the number is missing',
    [
      call('a', undefined, 'f', '{"n":'),
      call(undefined, undefined, undefined, '1}'),
      call('b', undefined, 'g', '{}'),
    ],
  ],
  ['every call has the number 0', [call('a', 0, 'f', '{"n":1}'), call('b', 0, 'g', '{}')]],
  [
    'the id is a new one each time',
    [call('a', 0, 'f', '{"n":'), call('x', 0, undefined, '1}'), call('b', 1, 'g', '')],
  ],
  [
    'the name comes each time',
    [call('a', 0, 'f', '{"n":'), call('a', 0, 'f', '1}'), call('b', 1, 'g', 'null')],
  ],
  ['the arguments are no text', [call('a', 0, 'f', { n: 1 }), call('b', 1, 'g', '"{}"')]],
])('calls are told apart when %s', async (_name, deltas) => {
  const model = await modelAt((reply) =>
    streamWhole(reply, ...deltas.map((delta) => piece(delta)), piece({}, 'stop')),
  );
  const { message } = await collect(model);
  // The finish reason is "stop", but an answer with calls ends as `toolUse` whatever complete
  // reason the endpoint gives.
  expect(message.stopReason).toBe('toolUse');
  expect(message.content).toEqual([
    { type: 'toolCall', id: 'a', name: 'f', arguments: { n: 1 } },
    { type: 'toolCall', id: 'b', name: 'g', arguments: {} },
  ]);
});

test('ids that are missing or were used before are replaced, and cut arguments are kept as text', async () => {
  const model = await modelAt((reply) =>
    streamWhole(
      reply,
      piece(call('a', 0, 'f', '{}')),
      piece(call(undefined, 1, 'f', '{}')),
      piece(call('c', 2, 'f', '{"text":"half')),
      piece({}, 'length'),
    ),
  );
  const used = { type: 'toolCall' as const, id: 'a', name: 'f', arguments: {} };
  // The id "a" is in use through this earlier message alone, so the new call with the same id has
  // to get another.
  const earlier: AssistantMessage = {
    role: 'assistant',
    content: [used],
    api: '',
    provider: '',
    model: '',
    stopReason: 'toolUse',
    timestamp: 0,
  };
  const events: AnswerEvent[] = [];
  for await (const event of streamChat(model, { messages: [earlier] }, { apiKey: KEY })) events.push(event);
  const last = events.at(-1);
  const calls =
    last?.type === 'done' ? last.message.content.filter((block) => block.type === 'toolCall') : [];
  // "a" and three different new ids make 4; a reused or doubled id would make the set smaller.
  expect(new Set(['a', ...calls.map(({ id }) => id)]).size).toBe(4);
  expect(calls.every(({ id }) => id)).toBe(true);
  // The text was cut within a string and cannot be repaired, so the arguments stay empty and the
  // raw text is kept beside them.
  expect(calls[2]).toMatchObject({ id: 'c', arguments: {}, partialArgs: '{"text":"half' });
});

test('of two conversations whose endpoint counts alike, each call has its own id, and the endpoint gets back its', async () => {
  const model = await modelAt((reply) => streamWhole(reply, piece(call('f:0', 0, 'f', '{}'), 'tool_calls')));
  // Both calls share this set. The first enters "f:0" there, and so the second finds it taken
  // although its own conversation is empty.
  const takenIds = new Set<string>();
  const [one, two] = [await collect(model, { takenIds }), await collect(model, { takenIds })];
  const ids = [one, two].map(({ message }) => message.content.map((block) => 'id' in block && block.id));
  expect(ids).toEqual([['f:0'], [expect.stringMatching(/^call_/)]]);

  await completeChat(model, { messages: [two.message] }, { apiKey: KEY }).catch(() => {});
  // The endpoint gets its own id back, which was kept under `sealed`, both in the call and in the
  // tool message behind it. The history holds only the call, so that tool message is supplied when
  // the request is built.
  expect(bodies.at(-1)?.messages).toMatchObject([{ tool_calls: [{ id: 'f:0' }] }, { tool_call_id: 'f:0' }]);
});

test.each([
  "Unknown parameter: 'messages[0].tool_calls[0].extra_content'.",
  'Tool call id was x_1 but must be a-z, A-Z, 0-9, with a length of 9.',
  "Invalid 'messages[0].tool_calls[0].id': string too long. Expected a string with maximum length 40",
])('an older answer of another service with a model of this name is no obstacle: %s', async (message) => {
  const model = await modelAt((reply, body) => {
    const isForeign = JSON.stringify(body.messages).includes('x_1');
    if (isForeign) reply.writeHead(400).end(JSON.stringify({ error: { message } }));
    else streamWhole(reply, piece({ content: 'Hello' }, 'stop'));
  });
  const sealed = { extra_content: { mark: 1 } };
  // Without an endpoint, the message does not tell which service it came from, although its
  // provider and model are the same as those of the current one.
  const older: AssistantMessage = {
    ...emptyAnswer(model),
    endpoint: undefined,
    content: [{ type: 'toolCall', id: 'x_1', name: 'f', arguments: {}, sealed }],
  };
  const ask = () => completeChat(model, { messages: [older, ...context.messages] }, { apiKey: KEY });
  expect([textOfMessage(await ask()), textOfMessage(await ask())]).toEqual(['Hello', 'Hello']);
  // The first call is refused once and repeated with a neutral history; the second sends that form
  // at once, which makes 2 + 1 requests.
  expect(bodies).toHaveLength(3);
  expect(JSON.stringify(bodies.at(-1)?.messages)).not.toContain('extra_content');
});

test('one whole reply', async () => {
  const usage = { prompt_tokens: 5, completion_tokens: 1, total_tokens: 6 };
  const model = await modelAt((reply) =>
    reply.end(JSON.stringify({ choices: [{ message: { content: 'OK' }, finish_reason: 'stop' }], usage })),
  );
  // The request asks for an answer and gets one JSON object; the usage stands beside the choices
  // in the same chunk, and the total is taken as the endpoint counted it.
  const message = await completeChat(model, context, { apiKey: KEY, headers: { 'X-Title': 'Test' } });
  expect(message).toMatchObject({
    content: [{ type: 'text', text: 'OK' }],
    usage: { input: 5, totalTokens: 6 },
  });
});

test('a long answer costs no more per piece than a short one', async () => {
  // 400 writes of 100 events with 40 characters each make 40,000 events and 1,600,000 characters.
  // Work on the whole text at each piece would grow with the square of the length.
  const pieces = piece({ content: 'x'.repeat(40) }).repeat(100);
  const model = await modelAt((reply) => {
    stream(reply);
    for (let sent = 0; sent < 40_000; sent += 100) reply.write(pieces);
    reply.end(piece({}, 'stop') + DONE);
  });
  const start = process.cpuUsage();
  const answer = await collect(model);
  expect(answer.text).toHaveLength(1_600_000);
  // Measures the processor time of this process in milliseconds, which depends less on what else
  // the machine is doing than the time on the clock.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(3000); // half a second; work on the whole text takes 10
});
