/*
 * Supplies the words of the web search panel, among them the outcome of a connection test, the
 * result of resetting the skills and a description per provider. Most entries are plain strings,
 * while resetCount is a function because its wording depends on two counts. The English object
 * fixes the keys and the signature, and the Chinese one is checked against it. The provider type
 * is checked in the English half and reaches the Chinese one through that.
 */
import type { SearchProviderType } from '../../../../../shared/types/settings';
import { plural } from '../../../lib/plural';

/**
 * The satisfies clause on providerDesc makes a new SearchProviderType without a description fail
 * to compile, yet leaves the object its own exact keys for zh to follow.
 */
const en = {
  title: 'Web Search',
  description:
    'Configure web search for AI. Fill in an API key to enable a provider. When one fails, the agent can ask another.',
  resetHint: 'Search tools require Skills for API endpoint info',
  reset: 'Reset Skills',
  resetDone: 'Preset Skills updated: ',
  // The error part appears only above zero, so a reset without errors does not mention them. Both
  // counts go through plural, because English nouns change with the number.
  resetCount: (skills: number, errors: number) =>
    `Updated ${plural(skills, 'skill')}${errors > 0 ? `, ${plural(errors, 'error')}` : ''}`,
  resetKept: 'Texts that you had changed are kept under "Versions".',
  resetFailed: 'Reset failed: ',
  noProvider: 'No search provider configured. Choose a provider and fill in your API Key to get started.',
  setDefault: 'Set as default',
  edit: 'Edit',
  delete: 'Delete',
  save: 'Save',
  configured: 'Configured',
  test: 'Test',
  testing: 'Testing...',
  connected: 'The address answers. The first search shows whether the key is right.',
  testFailed: 'Failed',
  saved: 'Saved',
  newKey: 'New API Key',
  providerDesc: {
    bocha: 'AI-native search, Chinese optimized',
    metaso: 'AI search engine + knowledge base',
    exa: 'Semantic search, academic/English optimized',
    brave: 'Independent index, privacy-focused',
    jina: 'URL content extraction',
    custom: '',
  } satisfies Record<SearchProviderType, string>,
};

/**
 * Some texts end in a colon and a blank, such as resetDone and resetFailed: they are openings for
 * a detail that follows, and the blank has to stay.
 */
const zh: typeof en = {
  title: '网络搜索',
  description: '配置 AI 联网搜索工具。填写 API Key 后即可启用。某个供应商失败时，AI 可以改用其他供应商。',
  resetHint: '搜索工具依赖 Skills 提供 API 端点信息',
  reset: '重置 Skills',
  resetDone: 'Preset Skills 已更新: ',
  // The parameter types come from en. Chinese needs no plural: (3, 0) gives "3 个技能" and (3, 1)
  // gives "3 个技能，1 个错误".
  resetCount: (skills, errors) => `${skills} 个技能${errors > 0 ? `，${errors} 个错误` : ''}`,
  resetKept: '你修改过的内容保留在「历史版本」中。',
  resetFailed: '更新失败: ',
  noProvider: '尚未配置搜索供应商。选择一个供应商填写 API Key 即可开始使用。',
  setDefault: '设为默认',
  edit: '编辑',
  delete: '删除',
  save: '保存',
  configured: '已配置',
  test: '测试',
  testing: '测试中...',
  connected: '地址可以访问。API Key 是否有效，将在首次搜索时确认。',
  testFailed: '连接失败',
  saved: '已保存',
  newKey: '新的 API Key',
  providerDesc: {
    bocha: 'AI 原生搜索，中文优化',
    metaso: 'AI 搜索引擎+知识库',
    exa: '语义搜索，学术/英文优化',
    brave: '独立索引，隐私友好',
    jina: 'URL 内容提取',
    custom: '',
  },
};

/**
 * The text connected promises only that the address answers; whether the key is right shows at the
 * first search. Keep that limit in both languages.
 */
export const SEARCH_TEXT = { en, zh };
