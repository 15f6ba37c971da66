import type { ImageProviderConfig, ImageProviderType } from '../../shared/types/settings';

export const DEFAULT_BASE_URLS: Record<ImageProviderType, string> = {
  'openai-compatible': 'https://api.openai.com',
  'openai-image2': 'https://api.openai.com',
  'volcengine-seedream': 'https://ark.cn-beijing.volces.com/api/v3',
  'google-nano-banana-pro': 'https://generativelanguage.googleapis.com/v1beta',
};

const unused = { providerId: '', apiKey: '', active: false };

/** Preset image providers, which the settings list before any is configured. */
export const BUILTIN_IMAGE_PROVIDERS: readonly ImageProviderConfig[] = [
  {
    ...unused,
    id: 'openai-gpt-image',
    name: 'OpenAI gpt-image-1',
    description: 'DALL-E 3 继任，质量最高，价格较高',
    providerType: 'openai-image2',
    baseURL: DEFAULT_BASE_URLS['openai-image2'],
    defaultModel: 'gpt-image-1',
  },
  {
    ...unused,
    id: 'volcengine-seedream',
    name: '字节 Seedream 4.5',
    description: '性价比高，中文 prompt 友好',
    providerType: 'volcengine-seedream',
    baseURL: DEFAULT_BASE_URLS['volcengine-seedream'],
    defaultModel: 'seedream-4.5',
  },
  {
    ...unused,
    id: 'siliconflow-flux',
    name: '硅基流动 Flux',
    description: '开源模型多（Flux、SD3），价格低',
    providerType: 'openai-compatible',
    baseURL: 'https://api.siliconflow.cn',
    defaultModel: 'black-forest-labs/FLUX.1-schnell',
  },
  {
    ...unused,
    id: 'openrouter-image',
    name: 'OpenRouter',
    description: '代理转发多家模型（DALL-E、Flux 等）',
    providerType: 'openai-compatible',
    baseURL: 'https://openrouter.ai',
    defaultModel: 'openai/dall-e-3',
  },
  {
    ...unused,
    id: 'google-nano-banana',
    name: 'Google Nano Banana Pro',
    description: 'Gemini 原生生图，支持图片编辑',
    providerType: 'google-nano-banana-pro',
    baseURL: DEFAULT_BASE_URLS['google-nano-banana-pro'],
    defaultModel: 'gemini-3-pro-image-preview',
  },
];

export const isBuiltinProvider = (providerId: string): boolean =>
  BUILTIN_IMAGE_PROVIDERS.some(({ id }) => id === providerId);

export const PROVIDER_DESCRIPTIONS = {
  'openai-gpt-image': '质量最高，指令遵循最强，价格较高',
  'volcengine-seedream': '中文 prompt 友好，性价比高',
  'siliconflow-flux': '开源模型（Flux、SD3），价格低',
  'openrouter-image': '代理转发多家模型',
  'google-nano-banana': 'Gemini 原生生图，支持图片编辑',
};

/** Defaults to the type of the oldest stored providers, which were saved without one. */
export const providerType = (provider: ImageProviderConfig): ImageProviderType =>
  provider.providerType || 'openai-compatible';

export function baseUrlOf(provider: ImageProviderConfig): string {
  const type = providerType(provider);
  const address = normalizeBaseURL(provider.baseURL || DEFAULT_BASE_URLS[type]);
  // A linked provider has the address for chats, below which Google draws no images.
  return type === 'google-nano-banana-pro' ? address.replace(/\/openai$/, '') : address;
}

const normalizeBaseURL = (address: string): string => address.trim().replace(/\/+$/, '');

/** URL of the image generation endpoint of an OpenAI-compatible provider. */
export const imagesEndpointOf = (provider: ImageProviderConfig): string =>
  providerType(provider) === 'volcengine-seedream'
    ? pathEndpoint(baseUrlOf(provider), '/images/generations')
    : imageGenerationEndpoint(baseUrlOf(provider));

const imageGenerationEndpoint = (baseURL: string): string =>
  `${baseURL}${baseURL.endsWith('/v1') ? '' : '/v1'}/images/generations`;

/** Adds the path, unless the person has pasted the whole endpoint URL. */
const pathEndpoint = (baseURL: string, path: string): string =>
  baseURL.endsWith(path) ? baseURL : baseURL + path;
