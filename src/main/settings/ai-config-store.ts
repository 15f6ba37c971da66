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

/** When the default model is not in the new list, the first one that can chat becomes the default. */
export function saveModels(models: ModelConfig[]): void {
  store.set('settings.models', models);
  const defaultModelId = getDefaultModelId();
  const first = models.find(({ kind }) => kind !== 'embedding') ?? models[0];
  if (first && !models.some((model) => model.id === defaultModelId)) setDefaultModelId(first.id);
}

export const getDefaultModelId = (): string => textOr(store.get('settings.defaultModelId'), '');
export const setDefaultModelId = (id: string): void => store.set('settings.defaultModelId', id);

function storedList<T>(path: string): T[] {
  const stored = store.get(path);
  return Array.isArray(stored) ? stored : [];
}
