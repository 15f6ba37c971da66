/*
 * Holds the labels, placeholders and progress texts of the provider dialog in English and Chinese.
 * The dialog picks one of the two tables by the current language, and zh takes its type from en,
 * so a key that is missing in zh does not compile.
 */
import { PROVIDER_PRESETS } from '../../../../shared/model-presets';

/**
 * More than a hint: the dialog also puts it into the address field of a new provider as real text.
 * It comes from the preset, so that the address is kept in one place, and falls back to an empty
 * string if there is no such preset.
 */
const endpointPlaceholder = PROVIDER_PRESETS.find(({ id }) => id === 'openrouter')?.baseURL ?? '';

const en = {
  edit: 'Edit Provider',
  add: 'Add Provider',
  selectProvider: 'Provider Preset',
  name: 'Name',
  namePlaceholder: 'e.g., OpenRouter',
  apiEndpoint: 'API Endpoint',
  endpointPlaceholder,
  apiKey: 'API Key',
  keyPlaceholder: 'sk-...',
  testing: 'Testing...',
  testConnection: 'Test Connection',
  fetchingModels: 'Fetching models...',
  selectModels: 'Select models to enable',
  noModels: 'No models found',
  cancel: 'Cancel',
  save: 'Save',
  searchModels: 'Search models...',
  manualModelLabel: 'Add Model Manually',
  manualModelPlaceholder: 'e.g., glm-4.5-air',
  addModel: 'Add',
  manualKindHint: 'Pick Embedding for vector memory models (e.g. qwen3-embedding-8b).',
  kindChat: 'Chat',
  kindEmbedding: 'Embedding',
};

const zh: typeof en = {
  edit: '编辑供应商',
  add: '添加供应商',
  selectProvider: '供应商预设',
  name: '名称',
  namePlaceholder: '如: OpenRouter',
  apiEndpoint: 'API 端点',
  endpointPlaceholder,
  apiKey: 'API Key',
  keyPlaceholder: 'sk-...',
  testing: '测试中...',
  testConnection: '测试连接',
  fetchingModels: '获取模型列表...',
  selectModels: '选择要启用的模型',
  noModels: '未找到模型',
  cancel: '取消',
  save: '保存',
  searchModels: '搜索模型...',
  manualModelLabel: '手动添加模型',
  manualModelPlaceholder: '如: glm-4.5-air',
  addModel: '添加',
  manualKindHint: '添加向量模型（如 qwen3-embedding-8b）请选「向量」，用于向量记忆系统。',
  kindChat: '对话',
  kindEmbedding: '向量',
};

/** The texts of the dialog that adds or edits a provider. */
export const PROVIDER_EDIT_TEXT = { en, zh };
