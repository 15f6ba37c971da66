/*
 * Decides which search providers are asked with a request and which error is reported when none of
 * them answers. The enabled providers are sorted with the default first, then narrowed to those
 * whose base URL belongs to the site of the address. Each failure is classified by its message,
 * and the final error depends on whether other providers were left out, how many failed and
 * whether all keys were refused.
 */
import { mayShareSecrets } from '../../platform/http';
import { FAILURES, errorOf, textOf } from '../../shared/failures';
import type { SearchConfig, SearchProviderConfig } from '../../shared/types/settings';
import { messageOf } from '../../shared/values';
import { log } from '../logging/logger';

const logger = log.scope('web-search');

/** Classifies errors; the first matching row applies. */
const FAILURE_KINDS = [
  { kind: 'auth', sign: /HTTP 40[13]/, row: FAILURES.keyRefused },
  { kind: 'rate_limit', sign: /HTTP 429/, row: FAILURES.keyExhausted },
  { kind: 'server', sign: /HTTP 5\d\d/, row: FAILURES.providerBroken },
  {
    kind: 'network',
    sign: /timeout|abort|ECONNREFUSED|ENOTFOUND|fetch failed/i,
    row: FAILURES.networkFailed,
  },
  { kind: 'unknown', sign: /^/, row: undefined },
] as const;

/** The enabled providers, the default one first. */
export function getOrderedProviders({ providers }: SearchConfig): SearchProviderConfig[] {
  const enabled = providers.filter((provider) => provider.enabled);
  // The sort is stable and makes a copy, so providers with the same flag keep their stored order.
  return enabled.toSorted((a, b) => Number(b.isDefault) - Number(a.isDefault));
}

/**
 * Sends a request through the providers of its site, one after the other, and answers with the first success. Others would
 * need another request, so the model is told their names.
 */
export async function runFallback<Answer>(
  providers: SearchProviderConfig[],
  address: unknown,
  label: 'Fetch' | 'Search',
  operation: (provider: SearchProviderConfig) => Promise<Answer>,
): Promise<Answer> {
  const own = await providersAt(address, providers);
  // If the address fits no provider, only the first is asked, and its operation reports what is
  // wrong with the request.
  const asked = own.length > 0 ? own : providers.slice(0, 1);
  // Compares by identity, which works because asked holds the same objects as providers.
  const others = providers.filter((provider) => !asked.includes(provider)).map(({ id }) => id);
  const failures: { kind: string; message: string }[] = [];
  for (const provider of asked) {
    try {
      // Without await the promise would leave the try block, and a rejection would end the loop
      // instead of leading to the next provider.
      return await operation(provider);
    } catch (error) {
      const message = messageOf(error);
      // The order of the rows matters: "HTTP 503: timeout" is a server failure, not a network one.
      // The last pattern matches any text, so the fallback after ?? only satisfies the type
      // checker.
      const { kind, row } = FAILURE_KINDS.find(({ sign }) => sign.test(message)) ?? FAILURE_KINDS[4];
      logger.warn(`${label} via ${provider.id} failed (${kind}): ${message}`);
      failures.push({ kind, message: row ? textOf(row, { reason: message }) : message });
    }
  }
  const reason = failures.at(-1)?.message ?? '';
  if (others.length > 0) {
    const name = asked.map(({ id }) => id).join(', ');
    throw errorOf(FAILURES.oneProviderFailed, { name, others: others.join(', '), reason });
  }
  // This comes before the check for auth errors, so that a single refused key is reported with its
  // own reason.
  if (failures.length === 1) throw new Error(reason);
  if (failures.every(({ kind }) => kind === 'auth')) {
    throw errorOf(FAILURES.allKeysRefused);
  }
  const { allFetchProvidersFailed, allSearchProvidersFailed } = FAILURES;
  throw errorOf(label === 'Fetch' ? allFetchProvidersFailed : allSearchProvidersFailed, {
    n: failures.length,
    reason,
  });
}

/** Those whose site the address belongs to: each provider has endpoints of its own. */
async function providersAt(
  address: unknown,
  providers: SearchProviderConfig[],
): Promise<SearchProviderConfig[]> {
  if (typeof address !== 'string' || !URL.canParse(address)) return [];
  const url = new URL(address);
  // A filter callback cannot wait for a promise, so the answers are collected first and then
  // looked up by index.
  const isOwn = await Promise.all(
    providers.map(async ({ baseURL }) => URL.canParse(baseURL) && mayShareSecrets(new URL(baseURL), url)),
  );
  return providers.filter((_, index) => isOwn[index]);
}
