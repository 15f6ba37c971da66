import type { Response } from 'undici';

import { messageOf } from '../../shared/values';
import { AnswerBuilder, type AnswerDelta } from './answer';
import { post, readEvents, readWhole, Watchdog } from './connection';
import type { AssistantMessage } from './messages';
import type { ModelContext, ModelRecord } from './model';
import { dialectAfter, dialectOf, rememberDialect, requestBody } from './request';

export interface CallOptions {
  apiKey: string;
  headers?: Record<string, string>;
  /** Sampling temperature. Left out of the request when it is not set or when the endpoint rejects it. */
  temperature?: number;
  /** Ends the call at any moment and closes its connection. */
  signal?: AbortSignal;
  /** Timeout between two pieces of the answer. Keep-alive comments do not count as pieces. */
  silenceLimitMs?: number;
  /** Tool call ids that are in use and must not appear again. The ids of this answer's calls are added. */
  takenIds?: Set<string>;
}

export type AnswerEvent = AnswerDelta | { type: 'done'; message: AssistantMessage };

/** Long, because a model may think for minutes without output, and a slow machine may take as long to read a prompt. */
const SILENCE_LIMIT_MS = 10 * 60_000;
/**
 * Timeouts after the finish reason: the token counts still follow, then the end, which frees the connection for reuse.
 */
const USAGE_WAIT_MS = 3000;
const END_WAIT_MS = 250;
const REFUSAL_WAIT_MS = 10_000;
const EXCERPT_LENGTH = 4000;

/**
 * Calls a model and streams its answer. A failed call does not throw: the last event, "done", always has a message,
 * which says in `stopReason` and `errorMessage` what went wrong and keeps the text so far.
 */
export async function* streamChat(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
): AsyncGenerator<AnswerEvent> {
  const answer = new AnswerBuilder(model, context, options.takenIds);
  const watchdog = new Watchdog(options.signal);
  let whole = false;
  let problem = '';
  try {
    for await (const data of readEvents(await ask(model, context, options, watchdog, true))) {
      watchdog.signal.throwIfAborted(); // also between the events of one packet
      if (data === '[DONE]') {
        whole = true;
        watchdog.restartTimeout(END_WAIT_MS);
      } else {
        yield* answer.add(parseJson(data));
        whole ||= answer.finishReason !== '';
        watchdog.restartTimeout(whole ? USAGE_WAIT_MS : silenceLimit(options));
      }
    }
    if (!whole) problem = 'Network connection closed before the answer was whole';
  } catch (error) {
    if (!whole) problem = reasonFor(error, watchdog, options); // a complete answer needs no connection
  } finally {
    watchdog.end(); // also when the caller stops reading the generator
  }
  const stopReason = options.signal?.aborted ? 'aborted' : 'error';
  yield { type: 'done', message: problem ? answer.breakOff(stopReason, problem) : answer.finish() };
}

/** Calls a model without streaming and waits for the whole answer. Throws when there is none. */
export async function completeChat(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
): Promise<AssistantMessage> {
  const answer = new AnswerBuilder(model, context);
  const watchdog = new Watchdog(options.signal);
  try {
    const reply = await readWhole(await ask(model, context, options, watchdog, false));
    answer.add(parseJson(reply));
    if (!answer.finishReason && answer.message.content.length === 0) {
      throw new Error(`The endpoint sent no answer: ${excerpt(reply)}`);
    }
    const message = answer.finish();
    if (message.errorMessage) throw new Error(message.errorMessage);
    return message;
  } catch (error) {
    throw new Error(reasonFor(error, watchdog, options));
  } finally {
    watchdog.end();
  }
}

const silenceLimit = (options: CallOptions) => options.silenceLimitMs ?? SILENCE_LIMIT_MS;

/** Sends the request, with a retry when the endpoint rejects a field that can be changed or left out. */
async function ask(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
  watchdog: Watchdog,
  stream: boolean,
): Promise<Response> {
  const url = `${model.baseUrl.trim().replace(/\/+$/, '')}/chat/completions`;
  const headers = {
    ...options.headers,
    'Content-Type': 'application/json',
    Authorization: `Bearer ${checkedKey(options.apiKey)}`,
  };
  let dialect = dialectOf(model);
  for (;;) {
    const body = requestBody(model, context, stream, dialect, options.temperature);
    const response = await post(url, headers, body, watchdog, silenceLimit(options));
    const type = response.headers.get('content-type') ?? 'nothing';
    if (response.ok && (!stream || type.includes('text/event-stream'))) {
      rememberDialect(model, dialect);
      return response;
    }

    watchdog.restartTimeout(REFUSAL_WAIT_MS);
    const refusal = excerpt(await readWhole(response, EXCERPT_LENGTH).catch(() => ''));
    if (response.ok) throw new Error(`The endpoint sent ${type} in place of an event stream: ${refusal}`);
    const mayBeTheDialect = response.status === 400 || response.status === 422;
    const next = mayBeTheDialect ? dialectAfter(refusal, dialect) : undefined;
    if (!next) {
      const status = `${response.status} ${response.statusText}`.trim();
      throw new Error(refusal ? `${status}: ${refusal}` : status);
    }
    dialect = next;
  }
}

/** Removes surrounding white space, and throws when there is no key or it cannot be one. */
export function checkedKey(apiKey: string): string {
  const key = apiKey.trim();
  if (!key) throw new Error('No API key is set for this model');
  // `fetch` would refuse such a key as well, and quote it.
  if (!/^[\x21-\x7e]+$/.test(key)) throw new Error('The API key contains characters that no key can have');
  return key;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(`The endpoint sent broken JSON: ${excerpt(text)}`);
  }
}

const excerpt = (text: string) => text.replace(/\s+/g, ' ').trim().slice(0, EXCERPT_LENGTH);

/** The error message for people, with the API key redacted: endpoints often quote the key that they reject. */
function reasonFor(error: unknown, { signal }: Watchdog, options: CallOptions): string {
  if (options.signal?.aborted) return 'Request was aborted';
  const reason: unknown = signal.aborted ? signal.reason : error;
  const text = messageOf(reason);
  const key = options.apiKey.trim();
  // A short key is a placeholder for a local server, such as "none", and may also be an ordinary word of the message.
  return key.length < 8 ? text : text.replaceAll(key, '[API key]');
}
