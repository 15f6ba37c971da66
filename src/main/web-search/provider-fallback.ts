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
  return enabled.toSorted((a, b) => Number(b.isDefault) - Number(a.isDefault));
}

/** Tries one provider after the other and answers with the first success. */
export async function runFallback<Answer>(
  providers: SearchProviderConfig[],
  label: 'Fetch' | 'Search',
  operation: (provider: SearchProviderConfig) => Promise<Answer>,
): Promise<Answer> {
  const failures: { kind: string; message: string }[] = [];
  for (const provider of providers) {
    try {
      return await operation(provider);
    } catch (error) {
      const message = messageOf(error);
      const { kind, row } = FAILURE_KINDS.find(({ sign }) => sign.test(message)) ?? FAILURE_KINDS[4];
      logger.warn(`${label} via ${provider.id} failed (${kind}): ${message}`);
      failures.push({ kind, message: row ? textOf(row, { reason: message }) : message });
    }
  }
  if (failures.every(({ kind }) => kind === 'auth')) {
    throw errorOf(FAILURES.allKeysRefused);
  }
  const { allFetchProvidersFailed, allSearchProvidersFailed } = FAILURES;
  const reason = failures.at(-1)?.message ?? '';
  throw errorOf(label === 'Fetch' ? allFetchProvidersFailed : allSearchProvidersFailed, {
    n: failures.length,
    reason,
  });
}
