/*
 * Holds the preset search providers with their descriptions, and builds the headers that carry an
 * API key in the form each provider type expects.
 */
import type { SearchProviderConfig } from '../../shared/types/settings';

/**
 * The id doubles as the provider type. A preset has no key and starts disabled; saving it with a
 * key enables it.
 */
const preset = (
  id: Exclude<SearchProviderConfig['providerType'], 'custom'>,
  name: string,
  baseURL: string,
) => ({
  id,
  name,
  providerType: id,
  baseURL,
  enabled: false,
  isDefault: false,
});

/** Preset search providers, which the settings list before any is configured. */
export const BUILTIN_SEARCH_PROVIDERS: readonly Omit<SearchProviderConfig, 'apiKey'>[] = [
  preset('bocha', '博查 AI', 'https://api.bochaai.com/v1'),
  preset('metaso', '秘塔搜索', 'https://metaso.cn/api'),
  preset('exa', 'Exa AI', 'https://api.exa.ai'),
  preset('brave', 'Brave Search', 'https://api.search.brave.com/res/v1'),
  preset('jina', 'Jina Reader', 'https://r.jina.ai'),
];

export const PROVIDER_DESCRIPTIONS = {
  bocha: 'AI 原生搜索，中文优化，混合搜索+语义重排序',
  metaso: 'AI 搜索引擎+知识库，研究模式',
  exa: '语义搜索，学术/英文优化，神经网络检索',
  brave: '独立索引，隐私友好，SERP 结构化',
  jina: 'URL 内容提取，Markdown 转换，SERP 搜索',
  custom: '自定义搜索 API',
};

/**
 * A type that is not listed here gets its key in one of the two special headers below.
 */
const BEARER_PROVIDERS = ['bocha', 'metaso', 'jina', 'custom'];

export function buildAuthHeaders({ providerType, apiKey }: SearchProviderConfig): Record<string, string> {
  const json = { 'Content-Type': 'application/json' };
  if (BEARER_PROVIDERS.includes(providerType)) return { ...json, Authorization: `Bearer ${apiKey}` };
  // Of the presets, only exa and brave come this far: exa uses x-api-key, brave the other header.
  return { ...json, [providerType === 'exa' ? 'x-api-key' : 'X-Subscription-Token']: apiKey };
}
