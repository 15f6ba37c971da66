import type { ModelConfig, ProviderConfig } from '../../shared/types/settings';
import { textOr } from '../../shared/values';
import { store } from './settings-store';

// The records are not validated, because the windows always write complete lists.

export const getProviders = (): ProviderConfig[] => storedList('settings.providers');
export const saveProviders = (providers: ProviderConfig[]): void =>
  store.set('settings.providers', providers);

export const getProviderById = (id: string): ProviderConfig | undefined =>
  getProviders().find((provider) => provider.id === id);

export const getModels = (): ModelConfig[] => storedList('settings.models');

/** When the default model is not among those that can chat, the first of these becomes the default. */
export function saveModels(models: ModelConfig[]): void {
  store.set('settings.models', models);
  const chatModels = models.filter(({ kind }) => kind !== 'embedding');
  const hasDefault = chatModels.some(({ id }) => id === getDefaultModelId());
  if (models.length > 0 && !hasDefault) setDefaultModelId(chatModels[0]?.id ?? '');
}

export const getDefaultModelId = (): string => textOr(store.get('settings.defaultModelId'), '');
export const setDefaultModelId = (id: string): void => store.set('settings.defaultModelId', id);

function storedList<T>(path: string): T[] {
  const stored = store.get(path);
  return Array.isArray(stored) ? stored : [];
}
