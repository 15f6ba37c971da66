import { STATUS_CODES } from 'node:http';

import { FAILURES, errorOf, textOf } from '../../shared/failures';
import { isRecord, messageOf } from '../../shared/values';
import { hideSecrets, shortReason } from '../http';
import { AnswerBuilder, type AnswerDelta } from './answer';
import { EndpointBusy, Patience, refusalError } from './busy';
import { post, readEvents, readWhole, Watchdog } from './connection';
import type { AssistantMessage } from './messages';
import type { ModelContext, ModelRecord } from './model';
import { changeAfter, type Dialect, dialectOf, rememberDialect, requestBody } from './request';

export interface CallOptions {
  apiKey: string;
  headers?: Record<string, string>;
  /** Sampling temperature. Left out of the request when it is not set or when the endpoint rejects it. */
  temperature?: number;
  /** Ends the call at any moment and closes its connection. */
  signal?: AbortSignal;
  /** Timeout between two pieces of the answer. Keep-alive comments do not count as pieces. */
  silenceLimitMs?: number;
  /** Waits before the retries while the endpoint is busy, where it names no time itself. */
  busyWaitsMs?: readonly number[];
  /** Tool call ids that are in use and must not appear again. The ids of this answer's calls are added. */
  takenIds?: Set<string>;
}

export type AnswerEvent =
  | AnswerDelta
  /** `busy` when nothing was answered, because the endpoint refuses calls for now. */
  | { type: 'done'; message: AssistantMessage; busy?: EndpointBusy };

/** Long, because a model may think for minutes without output, and a slow machine may take as long to read a prompt. */
const SILENCE_LIMIT_MS = 10 * 60_000;
/**
 * Timeouts after the finish reason: the token counts still follow, then the end, which frees the connection for reuse.
 */
const USAGE_WAIT_MS = 3000;
const END_WAIT_MS = 250;
const REFUSAL_WAIT_MS = 10_000;
const MAX_REFUSAL_LENGTH = 100_000;
const EXCERPT_LENGTH = 4000;

/**
 * Calls a model and streams its answer. A failed call does not throw: the last event, "done", always has a message,
 * which says in `stopReason` and `errorMessage` what went wrong and keeps the text so far.
 */
export const streamChat = (
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
): AsyncGenerator<AnswerEvent> => callModel(model, context, options, true);

/** Calls a model and waits for the whole answer, without streaming if the model allows that. Throws when there is none. */
export async function completeChat(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
): Promise<AssistantMessage> {
  for await (const event of callModel(model, context, options, false)) {
    if (event.type !== 'done') continue;
    const { errorMessage } = event.message;
    if (!errorMessage) return event.message;
    if (event.busy) throw event.busy;
    throw new Error(errorMessage.replace(FAILURES.lostInAnswer.text, FAILURES.connectionLost.text)); // nothing is kept here
  }
  throw new Error('The model call has ended without a message');
}

async function* callModel(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
  stream: boolean,
): AsyncGenerator<AnswerEvent> {
  let answer = new AnswerBuilder(model, context, options.takenIds);
  const watchdog = new Watchdog(model.baseUrl, options.signal);
  const patience = new Patience(options.busyWaitsMs);
  let whole = false;
  let problem = '';
  let busy: EndpointBusy | undefined;
  const receive = async function* (): AsyncGenerator<AnswerEvent> {
    let other = '';
    for await (const data of readEvents(await ask(model, context, options, watchdog, stream))) {
      watchdog.signal.throwIfAborted(); // also between the events of one packet
      if (data === '[DONE]') {
        whole ||= !other || answer.message.content.length > 0; // some endpoints end an error in this way, too
        watchdog.restartTimeout(END_WAIT_MS);
      } else {
        const chunk = parseJson(data);
        if (!isRecord(chunk) || !chunk.choices) other = data;
        yield* answer.add(chunk);
        whole ||= answer.finishReason !== '';
        watchdog.restartTimeout(whole ? USAGE_WAIT_MS : silenceLimit(options));
      }
    }
    const hasBegun = answer.message.content.length > 0;
    if (!whole) throw new Error(other && !hasBegun ? noAnswer(other, options) : FAILURES.lostInAnswer.text);
  };
  try {
    for (let isOver = false; !isOver;) {
      try {
        yield* receive();
        isOver = true;
      } catch (error) {
        const hasBegun = whole || answer.message.content.length > 0; // a complete answer may be empty
        if (hasBegun || !(await patience.waitAfter(error, watchdog))) throw error;
        answer = new AnswerBuilder(model, context, options.takenIds); // the old one may hold back the beginning of a tag
      }
    }
  } catch (error) {
    if (!whole) problem = reasonFor(error, watchdog, options); // a complete answer needs no connection
    const isRefused = error instanceof EndpointBusy && !error.isRepeatedOnce && !options.signal?.aborted;
    if (isRefused && answer.message.content.length === 0)
      busy = new EndpointBusy(problem, error.retryAfterMs);
  } finally {
    watchdog.end(); // also when the caller stops reading the generator
  }
  const stopReason = options.signal?.aborted ? 'aborted' : 'error';
  yield* answer.release();
  yield { type: 'done', message: problem ? answer.breakOff(stopReason, problem) : answer.finish(), busy };
}

const noAnswer = (reply: string, { apiKey }: CallOptions) =>
  textOf(FAILURES.noAnswerSent, { reason: shortReason(hideSecrets(reply, [apiKey.trim()])) });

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
  let learnt: Partial<Dialect> = {};
  for (;;) {
    const body = requestBody(model, context, stream, dialect, options.temperature);
    const response = await post(url, headers, body, watchdog, silenceLimit(options));
    if (response.ok) {
      rememberDialect(model, learnt);
      return response;
    }

    watchdog.restartTimeout(REFUSAL_WAIT_MS);
    const whole = await readWhole(response, MAX_REFUSAL_LENGTH).catch(() => '');
    const refusal = hideSecrets(whole, [options.apiKey.trim()]);
    const reason = shortReason(refusal);
    const { status, statusText } = response;
    const isChangeable = status === 400 || status === 422;
    const change = isChangeable ? changeAfter(excerpt(refusal), dialect, stream, context.tools) : undefined;
    if (!change) {
      // Servers write "unknown" where a status has no text.
      const told = `${status} ${STATUS_CODES[status] ? statusText : ''}`.trim();
      throw refusalError(reason ? `${told}: ${reason}` : told, status, refusal, response.headers);
    }
    dialect = { ...dialect, ...change.fields };
    if (change.isLasting) learnt = { ...learnt, ...change.fields };
  }
}

const isPage = (text: string) => /^\s*<(!doctype|html)/i.test(text);

/** Removes surrounding white space, and throws when there is no key or it cannot be one. */
export function checkedKey(apiKey: string): string {
  const key = apiKey.trim();
  if (!key) throw errorOf(FAILURES.noKey);
  // `fetch` would refuse such a key as well, and quote it.
  if (!/^[\x21-\x7e]+$/.test(key)) throw errorOf(FAILURES.impossibleKey);
  return key;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    if (isPage(text)) throw errorOf(FAILURES.noModelAtAddress);
    throw errorOf(FAILURES.brokenJson, { reason: excerpt(text) });
  }
}

const excerpt = (text: string) => text.replace(/\s+/g, ' ').trim().slice(0, EXCERPT_LENGTH);

/** The error message for people, with the API key redacted: endpoints often quote the key that they reject. */
function reasonFor(error: unknown, { signal }: Watchdog, options: CallOptions): string {
  if (options.signal?.aborted) return FAILURES.aborted.text;
  const reason: unknown = signal.aborted ? signal.reason : error;
  return hideSecrets(messageOf(reason), [options.apiKey.trim()]);
}
