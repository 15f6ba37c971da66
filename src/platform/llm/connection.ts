import { createParser } from 'eventsource-parser';
import type { Agent, Response } from 'undici';

/** An event mostly carries a few words, seldom a whole tool call: more than this is a fault, and would fill the memory. */
const MAX_EVENT_LENGTH = 4_000_000;
const MAX_ANSWER_LENGTH = 100_000_000;

/**
 * Ends a request when its caller gives up, or when nothing worth having comes in the time allowed. Without it, a server
 * that died without a word would be waited for as if it were thinking.
 */
export class Watch {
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

  /** Begins the wait anew. */
  allow(milliseconds: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      const seconds = milliseconds / 1000;
      this.#ending.abort(new Error(`Network silence: the endpoint sent nothing for ${seconds} s`));
    }, milliseconds);
  }

  /** Also closes the connection, unless the reply has come to its end by itself. */
  readonly end = (): void => {
    clearTimeout(this.#timer);
    this.#caller?.removeEventListener('abort', this.end);
    this.#ending.abort();
  };
}

let agent: Agent | undefined;

export async function post(
  url: string,
  headers: Record<string, string>,
  body: string,
  watch: Watch,
  silenceLimitMs: number,
): Promise<Response> {
  const { Agent, fetch } = await import('undici'); // only now: it would hold up the start of the program
  // By itself `fetch` gives up after five minutes of silence, in which a model may well be thinking.
  agent ??= new Agent({ bodyTimeout: 0, headersTimeout: 0 });
  watch.allow(silenceLimitMs);
  try {
    return await fetch(url, { method: 'POST', headers, body, signal: watch.signal, dispatcher: agent });
  } catch (error) {
    throw new Error(`Network request failed: ${withCauses(error)}`, { cause: error });
  }
}

/** Reads a reply up to the given length. */
export async function readWhole(response: Response, maxLength = MAX_ANSWER_LENGTH): Promise<string> {
  let whole = '';
  for await (const text of readText(response)) {
    whole += text;
    if (whole.length > maxLength) break;
  }
  return whole.slice(0, maxLength);
}

/** The data of each event of a stream, as it comes. */
export async function* readEvents(response: Response): AsyncGenerator<string> {
  const events: string[] = [];
  let problem = '';
  const parser = createParser({
    maxBufferSize: MAX_EVENT_LENGTH,
    onEvent: ({ event, data }) => {
      if (event === 'error') problem = `The endpoint reported an error: ${data}`;
      else events.push(data);
    },
    onError: ({ type }) => {
      if (type === 'max-buffer-size-exceeded') problem = 'The endpoint sent an event without end';
    },
  });
  let length = 0;
  for await (const text of readText(response)) {
    parser.feed(text);
    yield* events.splice(0);
    length += text.length;
    if (length > MAX_ANSWER_LENGTH) problem = 'The endpoint sent an answer without end';
    if (problem) throw new Error(problem);
  }
  parser.feed('\n\n'); // some endpoints leave out the empty line after the last event
  yield* events.splice(0);
  if (problem) throw new Error(problem);
}

async function* readText(response: Response): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  try {
    for await (const bytes of response.body ?? []) yield decoder.decode(bytes, { stream: true });
  } catch (error) {
    throw new Error(`Network connection lost: ${withCauses(error)}`, { cause: error });
  }
}

/** `fetch` says "fetch failed" and keeps what happened in the causes. */
function withCauses(error: unknown): string {
  const texts: string[] = [];
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    texts.push(cause.message || ('code' in cause ? String(cause.code) : cause.name));
  }
  return texts.join(': ');
}
