import type { ImageProviderConfig, ProviderConfig } from './types/settings';

/** An image provider may link to an LLM provider: it then uses that one's URL and key, and is active when it is. */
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

/** Whether a provider is configured. One that links to a deleted LLM provider is not. */
export function isImageProviderReady(
  provider: ImageProviderConfig,
  llmProviders: readonly ProviderConfig[],
): boolean {
  if (!provider.providerId) return provider.active && provider.apiKey !== '';
  const linked = llmProviders.find(({ id }) => id === provider.providerId);
  return Boolean(linked?.enabled && linked.apiKey);
}
