/*
 * Holds the English and Chinese wording of the provider dialog, including small functions for
 * texts that carry numbers. The example endpoint is taken from the shared presets, so both
 * languages show the same address.
 */
import { PROVIDER_PRESETS } from '../../../../../shared/model-presets';

/**
 * Falls back to an empty placeholder when the presets have no entry with this id.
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
  connected: (latencyMs: number) => `Connected (${latencyMs}ms)`,
  unknownError: 'Unknown error',
  selected: (ticked: number, all: number) => `${ticked} / ${all} selected`,
  selectAll: 'Select all',
  deselectAll: 'Deselect all',
  cancel: 'Cancel',
  save: 'Save',
};

/**
 * Typed after the English object, so a key missing here fails type checking, and the parameters
 * below get their types from there.
 */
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
  connected: (latencyMs) => `连接成功（${latencyMs} ms）`,
  unknownError: '未知错误',
  selected: (ticked, all) => `已选 ${ticked} / ${all}`,
  selectAll: '全选',
  deselectAll: '取消全选',
  cancel: '取消',
  save: '保存',
};

/** The texts of the dialog that adds or edits a provider. */
export const PROVIDER_EDIT_TEXT = { en, zh };
