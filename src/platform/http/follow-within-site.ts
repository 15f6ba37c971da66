import { FAILURES, errorOf } from '../../shared/failures';
import { mayShareSecrets } from './may-share-secrets';

const MAX_REDIRECTS = 5;

interface AnyResponse {
  status: number;
  headers: { get(name: string): string | null };
  body: { cancel(): Promise<unknown> } | null;
}

/**
 * Sends a request that holds a key or a whole conversation, and refuses to be redirected to another site with it. Within
 * the site the same request is sent again. `send` must not follow redirects by itself (`redirect: 'manual'`).
 */
export async function followWithinSite<Response extends AnyResponse>(
  address: string,
  send: (address: string) => Promise<Response>,
): Promise<Response> {
  let url = new URL(address);
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const response = await send(url.href);
    const next = redirectOf(response, url);
    if (!next) return response;
    response.body?.cancel().catch(() => {}); // an unread response would keep its connection open
    if (!(await mayShareSecrets(url, next))) throw errorOf(FAILURES.otherSite, { host: next.hostname });
    url = next;
  }
  throw errorOf(FAILURES.redirectedTooOften);
}

/** Where a response redirects to, if it does. */
export function redirectOf(
  { status, headers }: Pick<AnyResponse, 'status' | 'headers'>,
  from: URL,
): URL | undefined {
  const location = headers.get('location') ?? '';
  const leadsOn = [301, 302, 303, 307, 308].includes(status) && location && URL.canParse(location, from.href);
  return leadsOn ? new URL(location, from) : undefined;
}
