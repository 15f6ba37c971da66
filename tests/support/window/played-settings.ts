/*
 * Serves settings to the renderer from a plain object that the test passes in and gets back. The
 * named members are shortcuts to reads and writes of fixed keys, so what one of them writes,
 * getConfig sees too.
 */
import type { ModelConfig, ProviderConfig } from '../../../src/shared/types/settings';

/** The content of the fake settings store, by settings key. */
export type PlayedSettings = Record<string, unknown>;

/** For tests: replaces `window.api` with settings in memory. Each call is asynchronous, as in the program. */
export function playSettings(store: PlayedSettings): PlayedSettings {
  // Values are cloned on the way out and in, so a page that changes what it read does not change
  // the store.
  const read = async (key: string) => structuredClone(store[key]);
  const write = async (key: string, value: unknown) => void (store[key] = structuredClone(value));
  const api = {
    getConfig: read,
    setConfig: write,
    getProviders: () => read('providers'),
    saveProviders: (providers: unknown) => write('providers', providers),
    getModels: () => read('models'),
    saveModels: async (models: ModelConfig[]) => {
      await write('models', models);
      const [first] = models;
      // If the default is not among the saved models, the first takes over: saving b and c while a
      // is the default makes it b. An empty list leaves the default alone.
      if (first && !models.some(({ id }) => id === store.defaultModelId)) store.defaultModelId = first.id;
    },
    getDefaultModelId: () => read('defaultModelId'),
    setDefaultModelId: (id: unknown) => write('defaultModelId', id),
  };
  Object.assign(window, { api });
  return store;
}

export const playedProvider = (id: string): ProviderConfig => ({
  id,
  name: id,
  baseURL: `https://${id}.test/v1`,
  apiKey: 'sk',
  enabled: true,
  createdAt: 1,
});

export const playedModel = (id: string, providerId: string): ModelConfig => ({
  id,
  providerId,
  modelId: id,
  name: id,
  role: 'primary',
  isDefault: false,
});
