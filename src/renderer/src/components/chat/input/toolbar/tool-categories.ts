import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { Language } from '../../../../../../shared/types/settings';

/** The groups of the tools, in their order. */
export const TOOL_CATEGORIES: Readonly<Record<ToolCatalogEntry['category'], Record<Language, string>>> = {
  vault: { en: 'Vault', zh: '知识库' },
  file: { en: 'Files', zh: '文件' },
  web: { en: 'Web', zh: '网络' },
  media: { en: 'Media', zh: '媒体' },
  agent: { en: 'Agents', zh: '代理' },
  canvas: { en: 'Canvas', zh: '画布' },
  system: { en: 'System', zh: '系统' },
  skill: { en: 'Skills', zh: '技能' },
};
