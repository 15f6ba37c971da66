/*
 * Builds the settings that point the program at a running fake endpoint: its URL and key go into
 * one provider, and the fixed models hang on that provider through `providerId`.
 */
import type { AppSettings, ModelConfig, ProviderConfig } from '../../src/shared/types/settings';
import type { ModelEndpoint } from './model-endpoint';

/**
 * Each `modelId` has to equal an id that the endpoint lists under `/models`; `id` is the name used
 * within the settings. The 256 dimensions match the default length of the fake embeddings.
 */
const MODELS: ModelConfig[] = [
  {
    id: 'large',
    providerId: 'played',
    modelId: 'played-large',
    name: 'Played Large',
    role: 'primary',
    isDefault: true,
    contextWindow: 128_000,
    supportsVision: true,
  },
  {
    id: 'small', // writes the titles of conversations
    providerId: 'played',
    modelId: 'played-small',
    name: 'Played Small',
    role: 'secondary',
    isDefault: false,
  },
  {
    id: 'embedding',
    providerId: 'played',
    modelId: 'played-embedding',
    name: 'Played Embedding',
    role: 'secondary',
    isDefault: false,
    kind: 'embedding',
    embeddingDims: 256,
  },
];

/** Settings with the fake model as the only provider: `startApp({ settings: modelSettings(model) })`. */
export function modelSettings({ url, apiKey }: Pick<ModelEndpoint, 'url' | 'apiKey'>) {
  const provider: ProviderConfig = {
    id: 'played',
    name: 'Played models',
    baseURL: url,
    apiKey,
    enabled: true,
    createdAt: 0,
  };
  // `defaultModelId` refers to an `id`, not to a `modelId`.
  return { providers: [provider], models: MODELS, defaultModelId: 'large' } satisfies Partial<AppSettings>;
}
