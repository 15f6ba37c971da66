import { createParser } from 'eventsource-parser';

import { FAILURES, errorOf, isFailure } from '../../shared/failures';
import { isRecord, parseRecord, tryTo } from '../../shared/values';
import { failureMessage, fetchWithoutTimeout, messageIn } from '../http';

/** Limits memory: an event usually holds a few words, rarely a whole tool call, so a longer one is a fault. */
const MAX_EVENT_LENGTH = 4_000_000;
const MAX_ANSWER_LENGTH = 100_000_000;

/**
 * Aborts a request when its caller aborts, or on a timeout when no data arrives. Without the timeout, a server that
 * died silently would look like a model that is still thinking.
 */
export class Watchdog {
  readonly #caller: AbortSignal | undefined;
  readonly #ending = new AbortController();
  #timer: NodeJS.Timeout | undefined;

  constructor(caller?: AbortSignal) {
    this.#caller = caller;
    caller?.addEventListener('abort', this.end);
    if (caller?.aborted) this.end();
  }

  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  /** Starts the timeout, or starts it again with the given length. */
  restartTimeout(milliseconds: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#ending.abort(errorOf(FAILURES.silence, { n: milliseconds / 1000 }));
    }, milliseconds);
  }

  stopTimeout(): void {
    clearTimeout(this.#timer);
  }

  /** Clears the timeout and closes the connection, unless the response has already ended. */
  readonly end = (): void => {
    clearTimeout(this.#timer);
    this.#caller?.removeEventListener('abort', this.end);
    this.#ending.abort();
  };
}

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
/** "Network authentication required". */
const LOGIN_REQUIRED = /^511\b/;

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
        problem = `The endpoint reported an error: ${messageIn(parseRecord(data)) ?? data}`;
      else events.push(data);
    },
    onError: ({ type }) => {
      if (type === 'max-buffer-size-exceeded') problem = 'The endpoint sent an event without end';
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
    if (length > MAX_ANSWER_LENGTH) problem = 'The endpoint sent an answer without end';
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
