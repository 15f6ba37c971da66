import type { ImageProviderConfig, ProviderConfig } from '../../shared/types/settings';
import { getProviders } from '../settings/config-store';

/** An image provider may borrow address and key of an LLM provider, and is then as active as that one. */
export function resolveLinkedProvider(
  provider: ImageProviderConfig,
  llmProviders: readonly ProviderConfig[],
): ImageProviderConfig {
  const linked = llmProviders.find(({ id }) => provider.providerId && id === provider.providerId);
  if (!linked) return provider;
  return {
    ...provider,
    baseURL: linked.baseURL || provider.baseURL,
    apiKey: linked.apiKey || provider.apiKey,
    active: linked.enabled && Boolean(linked.apiKey),
  };
}

/** Tells whether images can be made with a provider at all; one whose LLM provider is gone counts for nothing. */
export function isImageProviderReady(
  provider: ImageProviderConfig,
  llmProviders: readonly ProviderConfig[] = getProviders(),
): boolean {
  if (!provider.providerId) return provider.active && provider.apiKey !== '';
  const linked = llmProviders.find(({ id }) => id === provider.providerId);
  return Boolean(linked?.enabled && linked.apiKey);
}
