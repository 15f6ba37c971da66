/*
 * Holds the base URL for each type of image provider and a list of presets built on them. Each
 * preset starts from the same blank connection fields and adds its own id, texts, type, URL and
 * model. Presets of one type may point to different hosts.
 */
import type { ImageProviderConfig, ImageProviderType } from './types/settings';

/**
 * The `Record` type makes the compiler ask for an entry when a provider type is added. Some URLs
 * end at the host and others carry a version path, so code that appends to them must allow for
 * both.
 */
export const DEFAULT_BASE_URLS: Record<ImageProviderType, string> = {
  'openai-compatible': 'https://api.openai.com',
  'openai-image2': 'https://api.openai.com',
  'volcengine-seedream': 'https://ark.cn-beijing.volces.com/api/v3',
  'google-nano-banana-pro': 'https://generativelanguage.googleapis.com/v1beta',
};

/**
 * Spread first in each preset, so a field written after it wins. As `active` is false,
 * `isImageProviderReady` refuses a preset without a link even once it has a key.
 */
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
