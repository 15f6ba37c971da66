/**
 * Holds a table of model providers as plain data, with the lookup that leads from a base URL back
 * to its entry. `matchProviderPreset` returns the first entry of `PROVIDER_PRESETS` with an
 * identical string, so no two entries may share a base URL. The custom preset is appended to
 * `ALL_PROVIDER_PRESETS` alone, so the lookup never returns it: an empty URL gives undefined.
 * `readsImages` works apart from the entries, with a set of its own, so a model that is new to the
 * table counts as unknown until its id is in that set too.
 */
export interface ProviderPreset {
  /**
   * Differs for each entry, even where two share a host: `glm` and `glm-coding` have different
   * paths there, and so different base URLs. The lookup does not compare it; it comes along with
   * the entry that was found by URL.
   */
  id: string;
  /**
   * Both languages are required, so a name that is the same in both is written twice, as with
   * OpenAI.
   */
  name: { en: string; zh: string };
  /** Without a slash at the end; empty when the person types it. */
  baseURL: string;
  /**
   * An emoji as plain text, not the path of an image. The length varies: ⭐ is one UTF-16 unit and
   * 🔀 is two, so taking the first unit by index would break the latter.
   */
  icon: string;
  /** What to propose first. */
  defaultModelId?: string;
  /**
   * Ids in the provider's own spelling, so one model can have several: `openai/gpt-4o` with
   * OpenRouter is `gpt-4o` with OpenAI. `readsImages` compares the whole id, which is why its set
   * holds both. In `PROVIDER_PRESETS` the list must contain `defaultModelId`, though not at its
   * head: `glm-4.5-flash` comes second for GLM. It is empty for the custom preset, which proposes
   * no model either.
   */
  popularModels: string[];
  /**
   * Groups the entries and plays no part in matching. Of the 15 listed presets 11 are `cn` and 4
   * `global`; the custom one makes it 5 `global` in `ALL_PROVIDER_PRESETS`. A test holds the total
   * and the `cn` count, so a new entry has to change it as well.
   */
  region: 'cn' | 'global';
}

/**
 * Providers with an OpenAI-compatible endpoint. A stored provider does not name its preset and is matched by base URL,
 * so changing a base URL here detaches the stored providers from their preset.
 */
export const PROVIDER_PRESETS: readonly ProviderPreset[] = [
  {
    id: 'openrouter',
    name: { en: 'OpenRouter', zh: 'OpenRouter' },
    baseURL: 'https://openrouter.ai/api/v1',
    icon: '🔀',
    defaultModelId: 'openai/gpt-4o',
    popularModels: [
      'openai/gpt-4o',
      'anthropic/claude-sonnet-4-20250514',
      'google/gemini-2.5-pro',
      'deepseek/deepseek-chat',
    ],
    region: 'global',
  },
  {
    id: 'openai',
    name: { en: 'OpenAI', zh: 'OpenAI' },
    baseURL: 'https://api.openai.com/v1',
    icon: '🤖',
    defaultModelId: 'gpt-4o',
    popularModels: ['gpt-4o', 'gpt-4o-mini', 'o3', 'o4-mini'],
    region: 'global',
  },
  {
    id: 'anthropic',
    name: { en: 'Anthropic', zh: 'Anthropic' },
    baseURL: 'https://api.anthropic.com/v1',
    icon: '🧠',
    defaultModelId: 'claude-sonnet-4-20250514',
    popularModels: ['claude-sonnet-4-20250514', 'claude-haiku-4-5-20251001'],
    region: 'global',
  },
  {
    id: 'volcengine',
    name: { en: 'Volcano Engine / Doubao', zh: '火山引擎 / 豆包' },
    baseURL: 'https://ark.cn-beijing.volces.com/api/v3',
    icon: '🌋',
    defaultModelId: 'doubao-1.5-pro-256k',
    popularModels: ['doubao-1.5-pro-256k', 'doubao-1.5-lite-32k'],
    region: 'cn',
  },
  {
    id: 'deepseek',
    name: { en: 'DeepSeek', zh: 'DeepSeek' },
    baseURL: 'https://api.deepseek.com/v1',
    icon: '🔍',
    defaultModelId: 'deepseek-chat',
    popularModels: ['deepseek-chat', 'deepseek-reasoner', 'deepseek-v4-pro'],
    region: 'cn',
  },
  {
    id: 'alibaba',
    name: { en: 'Alibaba Qwen', zh: '阿里通义千问' },
    baseURL: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    icon: '🟠',
    defaultModelId: 'qwen3.7-plus',
    popularModels: ['qwen3.7-plus', 'qwen3.7-max', 'qwen-plus', 'qwen-turbo'],
    region: 'cn',
  },
  {
    id: 'kimi',
    name: { en: 'Kimi', zh: '月之暗面 Kimi' },
    baseURL: 'https://api.moonshot.cn/v1',
    icon: '🌙',
    defaultModelId: 'kimi-k2.6',
    popularModels: ['kimi-k2.6', 'kimi-k2.5', 'moonshot-v1-128k', 'moonshot-v1-32k'],
    region: 'cn',
  },
  {
    id: 'glm',
    name: { en: 'GLM', zh: '智谱 GLM' },
    baseURL: 'https://open.bigmodel.cn/api/paas/v4',
    icon: '🔷',
    defaultModelId: 'glm-4.5-flash',
    popularModels: ['glm-5.1', 'glm-4.5-flash', 'glm-4.5-air', 'glm-4-plus'],
    region: 'cn',
  },
  {
    id: 'glm-coding',
    name: { en: 'GLM Coding Plan', zh: 'GLM 编码套餐' },
    baseURL: 'https://open.bigmodel.cn/api/coding/paas/v4',
    icon: '💻',
    defaultModelId: 'glm-4.7',
    popularModels: ['glm-5.1', 'glm-4.7'],
    region: 'cn',
  },
  {
    id: 'baidu',
    name: { en: 'Baidu Qianfan', zh: '百度文心 / 千帆' },
    baseURL: 'https://qianfan.baidubce.com/v2',
    icon: '🔵',
    defaultModelId: 'ernie-4.0-turbo-8k',
    popularModels: ['ernie-4.0-turbo-8k', 'ernie-3.5-8k', 'ernie-speed-128k'],
    region: 'cn',
  },
  {
    id: 'tencent',
    name: { en: 'Tencent Hunyuan', zh: '腾讯混元' },
    baseURL: 'https://api.hunyuan.cloud.tencent.com/v1',
    icon: '🟦',
    defaultModelId: 'hunyuan-turbos-latest',
    popularModels: ['hunyuan-turbos-latest', 'hunyuan-large', 'hunyuan-lite'],
    region: 'cn',
  },
  {
    id: 'minimax',
    name: { en: 'MiniMax', zh: 'MiniMax / 海螺 AI' },
    baseURL: 'https://api.minimaxi.com/v1',
    icon: '🟣',
    defaultModelId: 'MiniMax-M2.7',
    popularModels: ['MiniMax-M2.7', 'MiniMax-M2.7-highspeed', 'MiniMax-M2.5', 'MiniMax-M3'],
    region: 'cn',
  },
  {
    id: 'iflytek',
    name: { en: 'iFlytek Spark', zh: '讯飞星火' },
    baseURL: 'https://spark-api-open.xf-yun.com/v1',
    icon: '⭐',
    defaultModelId: '4.0Ultra',
    popularModels: ['4.0Ultra', 'generalv3.5', 'generalv3', 'lite'],
    region: 'cn',
  },
  {
    id: 'ant-ling',
    name: { en: 'Ant Ling', zh: '蚂蚁灵光 / Ling' },
    baseURL: 'https://api.ant-ling.com/v1',
    icon: '🐜',
    defaultModelId: 'Ling-2.6-flash',
    popularModels: ['Ling-2.6-flash', 'Ling-2.6-1T', 'Ling-2.5-1T', 'Ling-1T'],
    region: 'cn',
  },
  {
    id: 'google',
    name: { en: 'Google AI', zh: 'Google AI' },
    baseURL: 'https://generativelanguage.googleapis.com/v1beta/openai',
    icon: '✨',
    defaultModelId: 'gemini-2.5-pro',
    popularModels: ['gemini-2.5-pro', 'gemini-2.5-flash'],
    region: 'global',
  },
];

/** Of the popular models, those that read images. Most endpoints do not tell. */
const SEEING = new Set([
  'openai/gpt-4o',
  'anthropic/claude-sonnet-4-20250514',
  'google/gemini-2.5-pro',
  'gpt-4o',
  'gpt-4o-mini',
  'o3',
  'o4-mini',
  'claude-sonnet-4-20250514',
  'claude-haiku-4-5-20251001',
  'kimi-k2.6',
  'kimi-k2.5',
  'gemini-2.5-pro',
  'gemini-2.5-flash',
]);

/** Undefined when it is not known. */
export const readsImages = (modelId: string): true | undefined => SEEING.has(modelId) || undefined;

/** Any other endpoint. */
export const CUSTOM_PROVIDER_PRESET: ProviderPreset = {
  id: 'custom',
  name: { en: 'Custom', zh: '自定义' },
  baseURL: '',
  icon: '⚙️',
  popularModels: [],
  region: 'global',
};

/** What a person may choose from. */
export const ALL_PROVIDER_PRESETS: readonly ProviderPreset[] = [...PROVIDER_PRESETS, CUSTOM_PROVIDER_PRESET];

/** The preset that a stored provider came from, found again by its base URL, letter for letter. */
export const matchProviderPreset = (baseURL: string): ProviderPreset | undefined =>
  PROVIDER_PRESETS.find((preset) => preset.baseURL === baseURL);
