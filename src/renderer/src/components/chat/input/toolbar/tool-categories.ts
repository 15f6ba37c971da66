import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';

type ToolCategory = ToolCatalogEntry['category'];

export const CATEGORY_LABELS: Readonly<Record<ToolCategory, string>> = {
  vault: '知识库',
  file: '文件',
  web: '网络',
  media: '媒体',
  agent: '代理',
  canvas: '画布',
  system: '系统',
  skill: '技能',
};

export const CATEGORY_ORDER: readonly ToolCategory[] = [
  'vault',
  'file',
  'web',
  'media',
  'agent',
  'canvas',
  'system',
  'skill',
];

/** Core tools that cannot be switched off. */
export const PROTECTED_TOOLS: ReadonlySet<string> = new Set([
  'ask_user',
  'set_project',
  'set_session_title',
  'create_goal',
  'load_skill',
  'list_skills',
  'create_deliverable',
]);

/** Tools whose availability depends on other settings. */
export const INFRA_DEPENDENT_TOOLS: ReadonlySet<string> = new Set([
  'spawn_subagent',
  'web_search',
  'generate_image',
  'capture_url',
]);
