/**
 * Supplies the titles of the provider panel and of its two groups, in both languages.
 */
const en = {
  providersTitle: 'AI Providers',
  providersDesc: 'Configure shared API keys and endpoints for chat, images, and future AI tools.',
  domesticProviders: 'Domestic Providers',
  internationalProviders: 'International & Custom Providers',
};

/**
 * Custom providers share a heading with the international ones, so there are two group titles and
 * no third.
 */
const zh: typeof en = {
  providersTitle: 'AI 供应商',
  providersDesc: '统一配置聊天、图片以及后续 AI 工具共用的 API Key 和端点。',
  domesticProviders: '国内供应商',
  internationalProviders: '国际 & 自定义供应商',
};

export const PROVIDERS_TEXT = { en, zh };
