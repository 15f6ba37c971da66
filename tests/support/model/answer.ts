/*
 * Turns an answer into an HTTP response: a refusal goes out in one piece, everything else as a
 * stream of server-sent events. For a stream, the script is cut into deltas, each is written as
 * one event after its delay, and the chosen ending decides how the connection finishes. Only the
 * two whole endings send a finish reason and `[DONE]`; the others take over the response right
 * after the last piece.
 */
import { randomUUID } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';

import type { ModelRequest } from './request';

export type Answer = string | Script | Refusal;

export interface Script {
  /** Streamed piece by piece; a string is cut into small pieces. */
  text?: string | string[];
  reasoning?: string | string[];
  /** Arguments given as text are sent unchanged, so that they can be invalid JSON. */
  toolCalls?: { name: string; args: Record<string, unknown> | string; id?: string }[];
  /** `null` for an endpoint that does not count. */
  usage?: { prompt_tokens: number; completion_tokens: number } | null;
  finishReason?: string;
  /** Before each piece. */
  delayMs?: number;
  /** What happens after the last piece. */
  ending?: Ending;
}

/** Anything but an answer of the model: an error status, or a login page with status 200. */
export interface Refusal {
  status: number;
  body?: string | object;
  headers?: Record<string, string>;
}

/**
 * 'whole, never closed' sends everything including `[DONE]` but leaves the connection open, so a
 * client has to stop at `[DONE]` by itself.
 */
export type Ending = 'whole' | 'whole, never closed' | keyof typeof BROKEN_ENDINGS;

const BROKEN_ENDINGS = {
  silence: () => {},
  'only keep-alives': (response: ServerResponse) => {
    // A line that starts with a colon is a comment in an event stream: bytes keep arriving, but no
    // event does. The timer runs until the response closes.
    const timer = setInterval(() => response.write(': still here\n\n'), 50);
    response.on('close', () => clearInterval(timer));
  },
  reset: async (response: ServerResponse) => {
    await wait(50); // a reset discards what the client has not read yet
    response.socket?.resetAndDestroy();
  },
  'too early': (response: ServerResponse) => void response.end(),
  'half a line': (response: ServerResponse) => void response.end('data: {"choices":[{"delta"'),
  'error in the stream': (response: ServerResponse) =>
    void response.end(event({ error: { message: 'The model is overloaded' } })),
  'endless line': (response: ServerResponse) => {
    // Each megabyte waits until the one before has been handed on, and `setImmediate` lets other
    // work run in between. No line break is ever sent, so a client that buffers up to the end of a
    // line keeps growing its buffer until it disconnects.
    const more = () => {
      if (!response.destroyed) response.write('x'.repeat(1_000_000), () => setImmediate(more));
    };
    response.write('data: ');
    more();
  },
};

export async function sendAnswer(
  response: ServerResponse,
  request: ModelRequest,
  answer: Answer,
): Promise<void> {
  // The `typeof` check has to come first, because `in` throws on a string. A `status` is what
  // tells a refusal from a script.
  if (typeof answer === 'object' && 'status' in answer) return refuse(response, answer);
  return stream(response, request, typeof answer === 'string' ? { text: answer } : answer);
}

/**
 * Also serves successful JSON, such as the model list. A string is sent as HTML, an object as
 * JSON; a `content-type` in `headers` replaces either, as it is spread last.
 */
export function refuse(response: ServerResponse, { status, body = '', headers }: Refusal): void {
  const type = typeof body === 'string' ? 'text/html' : 'application/json';
  response.writeHead(status, { 'content-type': type, ...headers });
  response.end(typeof body === 'string' ? body : JSON.stringify(body));
}

async function stream(response: ServerResponse, request: ModelRequest, script: Script): Promise<void> {
  const { delayMs = 0, ending = 'whole' } = script;
  const chunk = (fields: object) =>
    event({ id: 'answer', object: 'chat.completion.chunk', model: request.body.model, ...fields });
  const choice = (delta: object, finish_reason: string | null = null) =>
    chunk({ choices: [{ index: 0, delta, finish_reason }] });

  response.writeHead(200, { 'content-type': 'text/event-stream' });
  // Sends the status at once, so that the client sees a 200 even while the first piece is still
  // delayed.
  response.flushHeaders();
  for (const delta of deltas(script)) {
    if (delayMs > 0) await wait(delayMs);
    // The client may have left during the wait; the rest of the script is dropped then.
    if (response.destroyed) return;
    response.write(choice(delta));
  }
  if (ending !== 'whole' && ending !== 'whole, never closed') return BROKEN_ENDINGS[ending](response);

  response.write(choice({}, finishReason(script)));
  // Leaving `usage` out gives estimated counts; only `null` suppresses the chunk.
  if (script.usage !== null) response.write(chunk({ choices: [], usage: usage(request, script) }));
  response.write('data: [DONE]\n\n');
  if (ending === 'whole') response.end();
}

function* deltas({ reasoning = [], text = [], toolCalls = [] }: Script): Generator<object> {
  yield { role: 'assistant', content: '' };
  for (const piece of pieces(reasoning)) yield { reasoning_content: piece };
  for (const piece of pieces(text)) yield { content: piece };
  for (const [index, call] of toolCalls.entries()) {
    // Completed once per call, since a missing id is made up at random. The id and name go out in
    // the first delta only; the argument pieces that follow are tied to it by `index`.
    const { id, name, args } = completeCall(call);
    yield { tool_calls: [{ index, id, type: 'function', function: { name, arguments: '' } }] };
    for (const piece of pieces(args)) yield { tool_calls: [{ index, function: { arguments: piece } }] };
  }
}

const event = (data: object) => `data: ${JSON.stringify(data)}\n\n`;

/**
 * Cuts a string into at most eight code points: "Hello there" becomes "Hello th" and "ere". The
 * `s` flag keeps line breaks, the `u` flag keeps emoji whole. An empty string gives no pieces.
 */
const pieces = (text: string | string[]) =>
  typeof text === 'string' ? (text.match(/.{1,8}/gsu) ?? []) : text;

const completeCall = ({ id, name, args }: NonNullable<Script['toolCalls']>[number]) => ({
  id: id ?? `call_${randomUUID().slice(0, 8)}`,
  name,
  args: typeof args === 'string' ? args : JSON.stringify(args),
});

const finishReason = ({ finishReason: given, toolCalls = [] }: Script) =>
  given ?? (toolCalls.length > 0 ? 'tool_calls' : 'stop');

/**
 * Without given counts, four characters make a token, rounded up: "Hello!" has six and counts as
 * 2. Arguments of tool calls are not counted.
 */
function usage(request: ModelRequest, { usage: given, text = '', reasoning = '' }: Script) {
  const { prompt_tokens, completion_tokens } = given ?? {
    prompt_tokens: Math.ceil(JSON.stringify(request.body).length / 4),
    completion_tokens: Math.ceil([text, reasoning].flat().join('').length / 4),
  };
  return { prompt_tokens, completion_tokens, total_tokens: prompt_tokens + completion_tokens };
}
