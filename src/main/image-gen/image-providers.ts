import { BUILTIN_IMAGE_PROVIDERS, DEFAULT_BASE_URLS } from '../../shared/image-presets';
import type { ImageProviderConfig, ImageProviderType } from '../../shared/types/settings';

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
