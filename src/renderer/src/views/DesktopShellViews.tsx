import { lazy } from 'react';

// Each view is fetched when it is first shown. The window opens with the chat, so that one is on its way already.
const loadChat = () => import('./ChatView');
loadChat().catch(() => {}); // the second try, below, says what is wrong

export const ChatView = lazy(async () => ({ default: (await loadChat()).ChatView }));
export const SchedulesView = lazy(async () => ({ default: (await import('./SchedulesView')).SchedulesView }));
export const InboxView = lazy(async () => ({ default: (await import('./InboxView')).InboxView }));
export const NotesView = lazy(async () => ({ default: (await import('./NotesView')).NotesView }));
export const AgentView = lazy(async () => ({ default: (await import('./AgentView')).AgentView }));
export const McpSettingsPanel = lazy(async () => ({
  default: (await import('./McpServersView')).McpSettingsPanel,
}));
export const ToolsView = lazy(async () => ({ default: (await import('./ToolsView')).ToolsView }));
export const SkillsView = lazy(async () => ({ default: (await import('./SkillsView')).SkillsView }));
export const DashboardView = lazy(async () => ({ default: (await import('./DashboardView')).DashboardView }));
export const MemoryView = lazy(async () => ({ default: (await import('./MemoryView')).MemoryView }));
export const ChannelsView = lazy(async () => ({ default: (await import('./ChannelsView')).ChannelsView }));
export const ComponentShowcase = lazy(async () => ({
  default: (await import('./ComponentShowcase')).ComponentShowcase,
}));
export const SettingsView = lazy(async () => ({ default: (await import('./SettingsView')).SettingsView }));
