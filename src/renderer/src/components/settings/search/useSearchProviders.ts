/*
 * Binds the preload calls for search providers to the shared provider hook, with toRecord as the
 * step that shapes a provider.
 */
import type { SearchProviderConfig } from '../../../../../shared/types/settings';
import { useServiceProviders } from '../useServiceProviders';

const REQUESTS = {
  list: () => window.api.searchGetProviders(),
  save: (provider: SearchProviderConfig) => window.api.searchSaveProvider(provider),
  setDefault: (id: string) => window.api.searchSetDefault(id),
  remove: (id: string) => window.api.searchDeleteProvider(id),
  test: (provider: SearchProviderConfig) => window.api.searchTestProvider(provider),
};

/** The search providers and the operations on them. */
export const useSearchProviders = () => useServiceProviders(REQUESTS, toRecord);

export function toRecord(provider: SearchProviderConfig): SearchProviderConfig {
  const apiKey = provider.apiKey.trim();
  // The incoming enabled is overwritten: a key of '  ' trims to '' and gives false, ' abc '
  // becomes 'abc' and gives true.
  return { ...provider, apiKey, enabled: apiKey !== '' };
}
