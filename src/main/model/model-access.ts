import type { ModelRecord } from '../../platform/llm';
import type { ModelConfig } from '../../shared/types/settings';
import { numberOr } from '../../shared/values';
import { getProviderById } from '../settings/config-store';
import { chooseChatModel } from './choose-model';
import { DEFAULT_CONTEXT_WINDOW } from './token-estimation';

/** The settings that a model call needs. A whole `ModelConfig` fits too. */
export type ModelSetting = Pick<ModelConfig, 'providerId' | 'modelId' | 'contextWindow' | 'supportsVision'>;

interface ModelName {
  /** Absent in older records, which then are of no known model. */
  providerId?: string;
  modelId: string;
}

/** Several providers may have a model of one name. */
export const isSameModel = (one: ModelName, other: ModelName): boolean =>
  one.providerId === other.providerId && one.modelId === other.modelId;

export interface ProviderAccess {
  /** Empty when the provider is gone or has none; the call then fails. */
  apiKey: string;
  baseURL: string;
  modelName: string;
}

const ROUTER_URL = 'https://openrouter.ai/api/v1';
const MAX_ANSWER_TOKENS = 16_000;

/**
 * API key, address and model name for a call. The key has to be passed with each call, because the record from
 * `buildCustomModel` does not contain it.
 */
export function resolveProviderConfig(setting: ModelSetting): ProviderAccess {
  const provider = getProviderById(setting.providerId);
  return {
    apiKey: provider?.apiKey || '',
    baseURL: provider?.baseURL || ROUTER_URL,
    modelName: setting.modelId,
  };
}

/** Host name of an endpoint, by which traces identify it. */
export const extractProvider = (baseURL: string): string =>
  URL.canParse(baseURL) ? new URL(baseURL).hostname : baseURL;

export function buildCustomModel(setting: ModelSetting): ModelRecord {
  return {
    id: setting.modelId,
    name: setting.modelId,
    api: 'openai-completions',
    provider: 'marigrove-custom',
    baseUrl: resolveProviderConfig(setting).baseURL.replace(/\/+$/, ''),
    reasoning: false,
    input: modelSupportsVision(setting) ? ['text', 'image'] : ['text'],
    cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    contextWindow: numberOr(setting.contextWindow, 0) || DEFAULT_CONTEXT_WINDOW,
    maxTokens: MAX_ANSWER_TOKENS,
  };
}

/** Compares strictly, because stored settings are not validated. */
export const modelSupportsVision = (setting: ModelSetting): boolean => setting.supportsVision === true;

/** The chat model that consolidates memories in the background; null when there is none. */
export function resolveDreamChatModel(): ModelRecord | null {
  const model = chooseChatModel();
  return model?.providerId && model.modelId ? buildCustomModel(model) : null;
}
