import { STATUS_CODES } from 'node:http';

import { FAILURES, errorOf, textOf } from '../../shared/failures';
import { pause } from '../../shared/pause';
import { isRecord, messageOf } from '../../shared/values';
import { hideSecrets, shortReason } from '../http';
import { AnswerBuilder, type AnswerDelta } from './answer';
import { Patience, refusalError } from './busy';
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
  /** How long to wait in all for a model that does not answer for now. Where it is set, also without a network. */
  patienceMs?: number;
  /** Called when the wait begins, and when it has ended. */
  onWaiting?: (isWaiting: boolean) => void;
  /** Tool call ids that are in use and must not appear again. The ids of this answer's calls are added. */
  takenIds?: Set<string>;
}

export type AnswerEvent = AnswerDelta | { type: 'done'; message: AssistantMessage };

/** The events of one try. `failure` when it has failed and nothing of its answer was shown. */
type TryEvent = AnswerDelta | { type: 'done'; message: AssistantMessage; failure?: unknown };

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

/**
 * Calls a model and waits for the whole answer. Throws when there is none. This is streamed as well, because a gateway may
 * give up on a model that is silent for a minute.
 */
export async function completeChat(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
): Promise<AssistantMessage> {
  for await (const event of callModel(model, context, options, false)) {
    if (event.type !== 'done') continue;
    const { errorMessage } = event.message;
    if (!errorMessage) return event.message;
    throw new Error(errorMessage.replace(FAILURES.lostInAnswer.text, FAILURES.connectionLost.text)); // nothing is kept here
  }
  throw new Error('The model call has ended without a message');
}

/**
 * Repeats a call that has failed, while the reason may pass. If the answer is shown while it arrives, only a call that has
 * failed before its first word is repeated.
 */
async function* callModel(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
  isShown: boolean,
): AsyncGenerator<AnswerEvent> {
  const { signal, onWaiting = () => {} } = options;
  const patience = new Patience(options.patienceMs);
  for (let isWaiting = false; ;) {
    let pauseMs: number | undefined;
    for await (const event of tryOnce(model, context, options, isShown)) {
      const failure = event.type === 'done' && !signal?.aborted ? event.failure : undefined;
      pauseMs = failure === undefined ? undefined : patience.pauseAfter(failure);
      if (pauseMs !== undefined) break;
      if (isWaiting && !signal?.aborted) onWaiting(false);
      isWaiting = false;
      yield event;
    }
    if (pauseMs === undefined) return;
    if (!isWaiting) onWaiting(true);
    isWaiting = true;
    await pause(pauseMs, signal);
  }
}

async function* tryOnce(
  model: ModelRecord,
  context: ModelContext,
  options: CallOptions,
  isShown: boolean,
): AsyncGenerator<TryEvent> {
  const answer = new AnswerBuilder(model, context, options.takenIds);
  const watchdog = new Watchdog(model.baseUrl, options.signal);
  let whole = false;
  let problem = '';
  let failure: unknown;
  try {
    let other = '';
    for await (const data of readEvents(await ask(model, context, options, watchdog))) {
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
  } catch (error) {
    const reason: unknown = watchdog.signal.aborted ? watchdog.signal.reason : error;
    if (!whole) problem = reasonFor(reason, options); // a complete answer needs no connection, and may be empty
    const wasShown = isShown && answer.message.content.length > 0;
    if (!whole && !wasShown) failure = reason;
  } finally {
    watchdog.end(); // also when the caller stops reading the generator
  }
  const stopReason = options.signal?.aborted ? 'aborted' : 'error';
  if (failure === undefined) yield* answer.release();
  yield { type: 'done', message: problem ? answer.breakOff(stopReason, problem) : answer.finish(), failure };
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
    const body = requestBody(model, context, dialect, options.temperature);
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
    const change = isChangeable ? changeAfter(excerpt(refusal), dialect, context.tools) : undefined;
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
const reasonFor = (reason: unknown, { signal, apiKey }: CallOptions): string =>
  signal?.aborted ? FAILURES.aborted.text : hideSecrets(messageOf(reason), [apiKey.trim()]);
