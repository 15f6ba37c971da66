import type { Language } from '../../../../shared/types/settings';

const en = {
  title: 'Built-in Tools',
  description:
    'Toggle off built-in tools you do not want the AI Agent to use. Changes apply globally to every chat and subagent.',
  loading: 'Loading tools...',
  empty: 'No tools available.',
  protectedBadge: 'Core',
};

const zh: typeof en = {
  title: '内置工具',
  description: '关闭你不想让 AI Agent 使用的内置工具。更改全局生效，适用于所有对话与子 Agent。',
  loading: '加载工具中...',
  empty: '暂无可用工具。',
  protectedBadge: '核心工具',
};

export const TEXT: Record<Language, typeof en> = { en, zh };
