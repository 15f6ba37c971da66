import { FAILURES, errorOf } from '../../shared/failures';
import { isWeb } from './address-guard';
import { decodeText } from './decode-text';
import { failureMessage } from './failure-message';
import { redirectOf } from './follow-within-site';
import { mayShareSecrets } from './may-share-secrets';

export interface HttpRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Uint8Array<ArrayBuffer>;
  /** Timeout for the whole response, redirects included. */
  timeoutMs: number;
  /** Ends the request early. */
  signal?: AbortSignal;
  /** Refuses an address by throwing. Asked before every request, so that no redirect gets around it. */
  guard?: (address: string) => void;
}

/** A complete response with any status code. */
export class HttpAnswer {
  constructor(
    readonly status: number,
    readonly headers: Headers,
    readonly bytes: Buffer,
    readonly statusText = '',
    /** Where the redirects have led. */
    readonly url = '',
  ) {}

  get ok(): boolean {
    return this.status >= 200 && this.status < 300;
  }
  get contentType(): string {
    return this.headers.get('content-type') ?? '';
  }
  text(): string {
    return decodeText(this.bytes, this.contentType);
  }
}

export type HttpClient = (address: string, request: HttpRequest) => Promise<HttpAnswer>;

export class RequestTimeout extends Error {}

const MAX_REDIRECTS = 10;
const MAX_BYTES = 100_000_000;
/** Headers that are still sent after a redirect to another site. All others may contain credentials. */
const HARMLESS_HEADERS = new Set(['accept', 'accept-language', 'content-type', 'user-agent']);

/**
 * Sends one request and follows its redirects itself: `fetch` would request any address that it is redirected to, and
 * would send along every key that is not in the "Authorization" header.
 */
export const sendRequest: HttpClient = async (address, request) => {
  const ending = new AbortController();
  const { timeoutMs, signal } = request;
  const timer = setTimeout(() => {
    ending.abort(new RequestTimeout(`Timeout: no answer within ${timeoutMs / 1000} s`));
  }, timeoutMs);
  const end = () => ending.abort(signal?.reason);
  signal?.addEventListener('abort', end);
  try {
    signal?.throwIfAborted();
    return await follow(address, request, ending.signal);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', end);
    ending.abort(); // closes the connection when the response was not read to its end
  }
};

async function follow(address: string, request: HttpRequest, signal: AbortSignal): Promise<HttpAnswer> {
  let { method = 'GET', body } = request;
  let headers = checkedHeaders(request.headers ?? {});
  let url = new URL(address);
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    request.guard?.(url.href);
    const response = await ask(url, { method, headers, body, redirect: 'manual', signal });
    const next = redirectOf(response, url);
    if (!next) {
      const bytes = await readWhole(response, signal);
      return new HttpAnswer(response.status, response.headers, bytes, response.statusText, url.href);
    }
    if (!isWeb(next)) throw new Error(`Redirected to an address that is not on the web: ${next.protocol}`);

    const becomesGet = response.status === 303 || (response.status < 303 && method === 'POST');
    if (becomesGet && method !== 'HEAD') {
      method = 'GET';
      body = undefined;
      headers = headers.filter(([name]) => name !== 'content-type');
    }
    if (!(await mayShareSecrets(url, next))) {
      if (body !== undefined)
        throw new Error(`Redirected with its content to another site: ${next.hostname}`);
      headers = headers.filter(([name]) => HARMLESS_HEADERS.has(name));
    }
    url = next;
  }
  throw errorOf(FAILURES.redirectedTooOften);
}

async function ask(url: URL, options: RequestInit): Promise<Response> {
  if (url.username || url.password) throw new Error('An address with a user name or a password is not asked');
  try {
    return await fetch(url, options);
  } catch (cause) {
    throw requestError(cause, options.signal);
  }
}

async function readWhole(response: Response, signal: AbortSignal): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  let length = 0;
  try {
    for await (const piece of response.body ?? []) {
      pieces.push(piece);
      length += piece.length;
      if (length > MAX_BYTES) throw new Error('The answer is too long');
    }
  } catch (cause) {
    throw requestError(cause, signal);
  }
  return Buffer.concat(pieces);
}

const requestError = (cause: unknown, signal?: AbortSignal | null): Error =>
  signal?.aborted ? signal.reason : new Error(`fetch failed: ${failureMessage(cause)}`, { cause });

/** Checked here, because `fetch` quotes a value that it refuses, and the value may be a key. */
function checkedHeaders(headers: Record<string, string>): [name: string, value: string][] {
  return Object.entries(headers).map(([name, value]) => {
    if (!/^[\w!#$%&'*+.^`|~-]+$/.test(name)) throw new Error('A header has a name that no header can have');
    if (!/^[\t\x20-\x7e\x80-\xff]*$/.test(value)) {
      throw errorOf(FAILURES.impossibleHeader, { name });
    }
    return [name.toLowerCase(), value];
  });
}
