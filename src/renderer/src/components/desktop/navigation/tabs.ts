import {
  Bot,
  Brain,
  ChartColumn,
  Clock,
  Inbox,
  type LucideIcon,
  MessageSquare,
  Notebook,
  Palette,
  Plug,
  Settings,
  Sparkles,
  Webhook,
  Wrench,
} from 'lucide-react';

import { RELEASE_FEATURES } from '../../../../../shared/release-features';

const TABS = [
  { id: 'inbox', icon: Inbox },
  { id: 'chat', icon: MessageSquare },
  { id: 'skills', icon: Bot },
  { id: 'agent', icon: Sparkles },
  { id: 'mcp', icon: Plug },
  { id: 'tools', icon: Wrench },
  { id: 'dashboard', icon: ChartColumn },
  { id: 'notes', icon: Notebook },
  { id: 'memory', icon: Brain },
  { id: 'channels', icon: Webhook },
  { id: 'schedules', icon: Clock },
  { id: 'settings', icon: Settings },
  { id: 'showcase', icon: Palette },
] as const;

export type TabId = (typeof TABS)[number]['id'];

interface NavigationTab {
  id: TabId;
  icon: LucideIcon;
}

const switches: Partial<Record<TabId, boolean>> = RELEASE_FEATURES;

/** The views of the window. */
export const NAVIGATION_TABS: readonly NavigationTab[] = TABS.filter(({ id }) => switches[id] !== false);

export const GROUP_LABELS = {
  workspace: { en: 'Workspace', zh: '工作区' },
  agent: { en: 'Agent', zh: '智能体' },
  knowledge: { en: 'Knowledge', zh: '知识库' },
  system: { en: 'System', zh: '系统' },
};

/** The groups of the rail from the top; "System" stands apart at its bottom. */
export const TAB_GROUPS: readonly { id: keyof typeof GROUP_LABELS; tabs: readonly TabId[] }[] = [
  { id: 'workspace', tabs: ['chat', 'schedules', 'inbox', 'notes'] },
  { id: 'agent', tabs: ['agent', 'mcp', 'tools'] },
  { id: 'knowledge', tabs: ['skills', 'dashboard', 'memory', 'channels'] },
];
export const SYSTEM_TABS: readonly TabId[] = ['showcase', 'settings'];

/** The tabs with these ids, in the same order; tabs that this release switches off are left out. */
export const getTabs = (ids: readonly string[]): NavigationTab[] =>
  ids.flatMap((id) => NAVIGATION_TABS.find((tab) => tab.id === id) ?? []);
