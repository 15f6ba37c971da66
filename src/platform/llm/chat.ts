import type { Response } from 'undici';

import { messageOf } from '../../shared/values';
import { AnswerBuilder, type AnswerDelta } from './answer';
import { post, readEvents, readWhole, Watch } from './connection';
import type { AssistantMessage } from './messages';
import type { ModelContext, ModelRecord } from './model';
import { dialectAfter, dialectOf, rememberDialect, requestBody } from './request';

export interface CallOptions {
  apiKey: string;
  headers?: Record<string, string>;
  /** How freely the model may word its answer. Without it, or where the endpoint takes none, the model's own way. */
  temperature?: number;
  /** Ends the call at any moment and closes its connection. */
  signal?: AbortSignal;
  /** The longest wait for the next piece of the answer. Keep-alive comments are no piece of it. */
  silenceLimitMs?: number;
  /** Ids that no call of the answer may bear. Those of its own calls are added. */
  takenIds?: Set<string>;
}

export type AnswerEvent = AnswerDelta | { type: 'done'; message: AssistantMessage };

/** A model may think for minutes without a word, and a slow machine may read a long prompt for as long. */
const SILENCE_LIMIT_MS = 10 * 60_000;
/** After the last word come the token counts, then the end of the reply, which frees the connection for the next call. */
const USAGE_WAIT_MS = 3000;
const END_WAIT_MS = 250;
const REFUSAL_WAIT_MS = 10_000;
const EXCERPT_LENGTH = 4000;

/**
 * Asks a model and hands on its answer piece by piece. A failed call throws nothing: the last event, "done", always
 * brings a message, which says in `stopReason` and `errorMessage` what went wrong and keeps the text so far.
 */
export async function* streamChat(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
): AsyncGenerator<AnswerEvent> {
  const answer = new AnswerBuilder(model, context, options.takenIds);
  const watch = new Watch(options.signal);
  let whole = false;
  let problem = '';
  try {
    for await (const data of readEvents(await ask(model, context, options, watch, true))) {
      watch.signal.throwIfAborted(); // one packet may bring many events
      if (data === '[DONE]') {
        whole = true;
        watch.allow(END_WAIT_MS);
      } else {
        yield* answer.add(parseJson(data));
        whole ||= answer.finishReason !== '';
        watch.allow(whole ? USAGE_WAIT_MS : silenceLimit(options));
      }
    }
    if (!whole) problem = 'Network connection closed before the answer was whole';
  } catch (error) {
    if (!whole) problem = reasonFor(error, watch, options); // after the last word a lost connection is no loss
  } finally {
    watch.end(); // also when nobody reads on
  }
  const stopReason = options.signal?.aborted ? 'aborted' : 'error';
  yield { type: 'done', message: problem ? answer.breakOff(stopReason, problem) : answer.finish() };
}

/** Asks a model and waits for the whole answer. Throws when there is none. */
export async function completeChat(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
): Promise<AssistantMessage> {
  const answer = new AnswerBuilder(model, context);
  const watch = new Watch(options.signal);
  try {
    const reply = await readWhole(await ask(model, context, options, watch, false));
    answer.add(parseJson(reply));
    if (!answer.finishReason && answer.message.content.length === 0) {
      throw new Error(`The endpoint sent no answer: ${excerpt(reply)}`);
    }
    const message = answer.finish();
    if (message.errorMessage) throw new Error(message.errorMessage);
    return message;
  } catch (error) {
    throw new Error(reasonFor(error, watch, options));
  } finally {
    watch.end();
  }
}

const silenceLimit = (options: CallOptions) => options.silenceLimitMs ?? SILENCE_LIMIT_MS;

/** Sends the request, and again when the endpoint refuses a field that can be left out. */
async function ask(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
  watch: Watch,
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
    const response = await post(url, headers, body, watch, silenceLimit(options));
    const type = response.headers.get('content-type') ?? 'nothing';
    if (response.ok && (!stream || type.includes('text/event-stream'))) {
      rememberDialect(model, dialect);
      return response;
    }

    watch.allow(REFUSAL_WAIT_MS);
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

function checkedKey(apiKey: string): string {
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

/** What went wrong, in words for people. Endpoints like to quote the key that they refuse. */
function reasonFor(error: unknown, { signal }: Watch, options: CallOptions): string {
  if (options.signal?.aborted) return 'Request was aborted';
  const reason: unknown = signal.aborted ? signal.reason : error;
  const text = messageOf(reason);
  const key = options.apiKey.trim();
  return key.length < 8 ? text : text.replaceAll(key, '[API key]'); // a local server's "none" is a word, no secret
}
