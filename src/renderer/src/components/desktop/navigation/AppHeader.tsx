/*
 * Draws a breadcrumb line for the current view: the app's name, the group and the page, with a
 * small mark at the right. Everything but the mark follows from `activeTab`, looked up in
 * `PLACES`, with `title` filling in where no page name is given. The component has no state and no
 * handlers.
 */
import type { Language } from '../../../../../shared/types/settings';
import { classNames } from '../../../lib/class-names';
import { useLanguage } from '../../../lib/language';
import { GROUP_LABELS, type TabId } from './tabs';

/**
 * The text of the mark at the right. It is fixed for each language and does not reflect any state.
 */
const LOCAL = { en: 'Local', zh: '本地' };

/** The breadcrumb of each view: its group and its page. Without `page` it ends with the view's name in the rail. */
const PLACES: Partial<Record<TabId, { group: keyof typeof GROUP_LABELS; page?: Record<Language, string> }>> =
  {
    inbox: { group: 'workspace', page: { en: 'Inbox', zh: '收件箱' } },
    schedules: { group: 'workspace' },
    notes: { group: 'workspace' },
    agent: { group: 'agent', page: { en: 'System Prompt', zh: '系统提示词' } },
    mcp: { group: 'agent', page: { en: 'MCP', zh: 'MCP' } },
    tools: { group: 'agent', page: { en: 'Tools', zh: '工具' } },
    skills: { group: 'knowledge', page: { en: 'Skills', zh: '技能配置' } },
    dashboard: { group: 'knowledge', page: { en: 'Dashboard', zh: '数据看板' } },
    memory: { group: 'knowledge', page: { en: 'Memory', zh: '记忆中心' } },
    channels: { group: 'knowledge', page: { en: 'Channels', zh: '通道管理' } },
    settings: { group: 'system', page: { en: 'Settings', zh: '偏好设置' } },
    showcase: { group: 'system', page: { en: 'Showcase', zh: '组件演示' } },
  };

interface AppHeaderProps {
  /** The view's name in the rail. */
  title: string;
  activeTab: TabId;
}

/** The header above every view but the chat. It is part of the title bar: dragging it moves the window. */
export function AppHeader({ title, activeTab }: AppHeaderProps) {
  const language = useLanguage();
  // `PLACES` is partial, so the compiler does not demand an entry for a new tab; such a tab
  // appears under "system" with its name from the rail. "schedules" has a group but no page and so
  // ends with `title` too, while "tools" shows its own page name whatever `title` says.
  const { group = 'system', page } = PLACES[activeTab] ?? {};
  // The bar is the handle for dragging the window, and the words in it are exempt through
  // `no-drag`. In a narrow window the first two parts are hidden together with their slashes, so
  // that only the page name remains and is cut off if need be.
  return (
    <header className="drag-region flex h-9 shrink-0 items-center gap-4 border-b bg-rail px-4 font-mono text-2xs tracking-wider text-faint uppercase">
      <div className="flex min-w-0 items-center gap-2 whitespace-nowrap">
        <span className="no-drag max-sm:hidden">Marigrove</span>
        <Slash className="max-sm:hidden" />
        <span className="no-drag max-sm:hidden">{GROUP_LABELS[group][language]}</span>
        <Slash className="max-sm:hidden" />
        <h1 className="no-drag truncate font-semibold text-foreground">{page?.[language] ?? title}</h1>
      </div>
      <div className="ml-auto flex items-center gap-1.5">
        <span className="size-1.5 animate-pulse rounded-full bg-success [animation-iteration-count:3]" />
        {LOCAL[language]}
      </div>
    </header>
  );
}

/**
 * Hidden from screen readers, which would otherwise read out every stroke. The class lets a slash
 * disappear along with the part before it.
 */
const Slash = ({ className }: { className?: string }) => (
  <span aria-hidden className={classNames('text-border-strong', className)}>
    /
  </span>
);
