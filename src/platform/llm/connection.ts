import { createParser } from 'eventsource-parser';

import { FAILURES, errorOf, isFailure, textOf } from '../../shared/failures';
import { isRecord, messageOf, parseRecord, tryTo } from '../../shared/values';
import { failureMessage, fetchWithoutTimeout, messageIn, watchNetworkChange } from '../http';

/** Limits memory: an event usually holds a few words, rarely a whole tool call, so a longer one is a fault. */
const MAX_EVENT_LENGTH = 4_000_000;
const MAX_ANSWER_LENGTH = 100_000_000;

/** How often a call looks whether the network has changed, and how long its connection may be silent after that. */
const NETWORK_CHECK_MS = 15_000;
const SILENCE_AFTER_CHANGE_MS = 2 * 60_000;

/**
 * Aborts a request when its caller aborts, or on a timeout when no data arrives. Without the timeout, a server that
 * died silently would look like a model that is still thinking.
 */
export class Watchdog {
  readonly #caller: AbortSignal | undefined;
  readonly #checks: NodeJS.Timeout | undefined;
  readonly #ending = new AbortController();
  #timer: NodeJS.Timeout | undefined;
  #timeoutMs = 0;

  constructor(address: string, caller?: AbortSignal) {
    this.#caller = caller;
    caller?.addEventListener('abort', this.end);
    if (caller?.aborted) this.end();
    else if (!isThisComputer(address)) this.#checks = this.#watchNetwork();
  }

  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  /** Starts the timeout, or starts it again with the given length. */
  restartTimeout(milliseconds: number, reason = errorOf(FAILURES.silence, { n: milliseconds / 1000 })): void {
    clearTimeout(this.#timer);
    this.#timeoutMs = milliseconds;
    this.#timer = setTimeout(() => this.#ending.abort(reason), milliseconds);
  }

  /** Clears the timeout and closes the connection, unless the response has already ended. */
  readonly end = (): void => {
    clearTimeout(this.#timer);
    clearInterval(this.#checks);
    this.#caller?.removeEventListener('abort', this.end);
    this.#ending.abort();
  };

  /** After a change of network or a suspension the connection is probably dead, so it gets a shorter timeout. */
  #watchNetwork(): NodeJS.Timeout {
    let hasChanged = watchNetworkChange();
    return setInterval(() => {
      if (!hasChanged()) return;
      hasChanged = watchNetworkChange();
      if (this.#timeoutMs <= SILENCE_AFTER_CHANGE_MS) return;
      this.restartTimeout(SILENCE_AFTER_CHANGE_MS, errorOf(FAILURES.lostInAnswer));
    }, NETWORK_CHECK_MS);
  }
}

const isThisComputer = (address: string): boolean =>
  /^https?:\/\/(?:localhost|[^/:]+\.localhost|127\.[\d.]+|\[::1\])(?:[:/]|$)/i.test(address.trim());

/** Connections that were closed before an answer came, by a proxy or by a server that keeps none for long. */
const CLOSED = /other side closed|socket hang up|terminated|ECONNRESET|EPIPE/;

/** Whether the connection of a call was lost. */
export const isConnectionLost = (error: unknown): boolean =>
  isFailure(error, FAILURES.lostInAnswer) ||
  (isFailure(error, FAILURES.requestFailed) && CLOSED.test(messageOf(error)));

export async function post(
  url: string,
  headers: Record<string, string>,
  body: string,
  watchdog: Watchdog,
  silenceLimitMs: number,
): Promise<Response> {
  watchdog.restartTimeout(silenceLimitMs);
  try {
    return await fetchWithoutTimeout(url, { method: 'POST', headers, body, signal: watchdog.signal });
  } catch (error) {
    throw errorOf(FAILURES.requestFailed, { reason: failureMessage(error) }, { cause: error });
  }
}

/**
 * No address in the DNS, no route, nobody who accepts the connection, or one that is lost before it is secure, as while a
 * network comes up. `fetch` itself gives some codes without a text.
 */
const UNREACHABLE =
  /(getaddrinfo|connect) E[A-Z_]+|Connect Timeout Error|before secure TLS|: E[A-Z_]+$|certificate|SSL: /;
/** "Network authentication required", also in the error of a summary. */
const LOGIN_REQUIRED = /(?:^|error: )511\b/;

/**
 * Whether a call has failed before it reached the endpoint, by its error message: nothing was asked, and nothing paid. In
 * a public Wi-Fi, its login page (captive portal) answers for every address until somebody has logged in: with a
 * certificate of its own, a redirect or a web page.
 */
export const isUnreachable = (problem = ''): boolean =>
  (isFailure(problem, FAILURES.requestFailed) && UNREACHABLE.test(problem)) ||
  isFailure(problem, FAILURES.otherSite, FAILURES.noModelAtAddress) ||
  LOGIN_REQUIRED.test(problem);

/** Reads a reply up to the given length. */
export async function readWhole(response: Response, maxLength = MAX_ANSWER_LENGTH): Promise<string> {
  let whole = '';
  for await (const text of readText(response)) {
    whole += text;
    if (whole.length > maxLength) break;
  }
  return whole.slice(0, maxLength);
}

/**
 * Parses server-sent events (SSE) and yields the data of each one as it arrives. Some endpoints ignore that a stream was
 * asked for: their whole reply is yielded as one event.
 */
export async function* readEvents(response: Response): AsyncGenerator<string> {
  const events: string[] = [];
  let problem = '';
  const parser = createParser({
    maxBufferSize: MAX_EVENT_LENGTH,
    onEvent: ({ event, data }) => {
      if (event === 'error')
        problem = textOf(FAILURES.endpointError, { reason: messageIn(parseRecord(data)) ?? data });
      else events.push(data);
    },
    onError: ({ type }) => {
      if (type === 'max-buffer-size-exceeded') problem = FAILURES.endlessAnswer.text;
    },
  });
  let length = 0;
  let withoutEvent: string[] | undefined = [];
  for await (const text of readText(response)) {
    parser.feed(text);
    withoutEvent?.push(text);
    if (events.length > 0) withoutEvent = undefined;
    yield* events.splice(0);
    length += text.length;
    if (length > MAX_ANSWER_LENGTH) problem = FAILURES.endlessAnswer.text;
    if (problem) throw new Error(problem);
  }
  parser.feed('\n\n'); // some endpoints leave out the empty line after the last event
  const last = events.filter(isComplete);
  yield* last;
  if (problem) throw new Error(problem);
  const reply = withoutEvent
    ?.join('')
    .replace(/^(?::|data:).*$/gm, '')
    .trim();
  if (reply && last.length === 0) yield reply;
}

/** Half an event means that the connection was lost. */
const isComplete = (data: string): boolean =>
  data === '[DONE]' || tryTo(() => JSON.parse(data) as unknown) !== undefined;

async function* readText(response: Response): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  try {
    for await (const bytes of response.body ?? []) yield decoder.decode(bytes, { stream: true });
  } catch (error) {
    throw new Error(`${FAILURES.lostInAnswer.text} (${codeOf(error)})`, { cause: error });
  }
}

/** The code of the innermost cause, e.g. ECONNRESET; its message when it has none. */
function codeOf(error: unknown): string {
  const cause = isRecord(error) ? error.cause : undefined;
  if (cause) return codeOf(cause);
  return isRecord(error) && typeof error.code === 'string' ? error.code : failureMessage(error);
}
