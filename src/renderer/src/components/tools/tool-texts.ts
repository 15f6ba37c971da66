/*
 * Holds the wording for the built-in tools in both languages, with `TEXT` to pick one by language.
 */
import type { Language } from '../../../../shared/types/settings';

const en = {
  title: 'Built-in Tools',
  description:
    'Switch off the tools that the agent should not use, in all conversations and for sub-agents. Search, images and sub-agents are switched on and off in the settings.',
  loading: 'Loading tools...',
  empty: 'No tools available.',
  protectedBadge: 'Core',
};

/**
 * Typed after the English texts, so a key missing here is a compile error.
 */
const zh: typeof en = {
  title: '内置工具',
  description:
    '关闭你不想让 AI Agent 使用的内置工具，适用于所有对话与子 Agent。搜索、图片和子 Agent 请在「设置」中开关。',
  loading: '加载工具中...',
  empty: '暂无可用工具。',
  protectedBadge: '核心工具',
};

export const TEXT: Record<Language, typeof en> = { en, zh };
