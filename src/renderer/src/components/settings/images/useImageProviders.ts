/*
 * Supplies the image settings with their providers, joining the generic provider hook to the image
 * requests of `window.api`. Each listed provider is extended with its readiness and description,
 * while `toRecord` is handed to the generic hook and also prepares a provider for testing.
 */
import { isImageProviderReady, resolveLinkedProvider } from '../../../../../shared/image-provider-links';
import type { ImageProviderConfig } from '../../../../../shared/types/settings';
import { useServiceProviders } from '../useServiceProviders';

const REQUESTS = {
  list: () => window.api.imageGetProviders(),
  save: (provider: ImageProviderConfig) => window.api.imageSaveProvider(provider),
  setDefault: (id: string) => window.api.imageSetDefault(id),
  remove: (id: string) => window.api.imageDeleteProvider(id),
  test: (provider: ImageProviderConfig) => window.api.imageTestProvider(provider),
};

export type NewImageProvider = Pick<
  ImageProviderConfig,
  'name' | 'providerType' | 'baseURL' | 'apiKey' | 'defaultModel'
>;

/** The image providers and the operations on them. */
export function useImageProviders() {
  // The list is undefined until it is loaded, hence the fallback to no global providers below.
  const { list, cards, test, ...service } = useServiceProviders(REQUESTS, toRecord);
  const globalProviders = list?.globalProviders ?? [];
  return {
    ...service,
    isLoaded: list !== undefined,
    globalProviders,
    cards: cards.map(({ provider, ...card }) => ({
      ...card,
      provider,
      isReady: isImageProviderReady(provider, globalProviders),
      description: list?.descriptions[provider.id],
    })),
    test: (provider: ImageProviderConfig) => {
      // The key is first blanked for a linked provider and then looked up again, so an unsaved
      // choice of source is tested with that source's key.
      const resolved = resolveLinkedProvider(toRecord(provider), globalProviders);
      // Without a key, no request is sent.
      if (resolved.apiKey) test(resolved);
    },
    /** Resolves with whether the new provider was stored. */
    add: ({ defaultModel, ...fields }: NewImageProvider) =>
      service.save({
        ...fields,
        id: `custom-${Date.now()}`,
        providerId: '',
        defaultModel: defaultModel.trim() || 'dall-e-3',
        active: true,
      }),
  };
}

/** A linked provider is listed with the key that it borrows, which must not be copied into its own record. */
function toRecord(provider: ImageProviderConfig): ImageProviderConfig {
  const apiKey = provider.providerId ? '' : provider.apiKey.trim();
  // A link counts without a key of its own: providerId 'p1' with an empty key gives true, while no
  // link and a key of blanks, trimmed above, give false.
  const active = Boolean(provider.providerId || apiKey);
  return { ...provider, baseURL: provider.baseURL.trim(), apiKey, active };
}
