import { useIsWindowWide } from '../../hooks/useIsWindowWide';
import { moveFocusWithArrows } from '../../lib/arrow-focus';
import { classNames } from '../../lib/class-names';
import { SETTINGS_TABS, type SettingsTabId } from './settings-tabs';
import type { SETTINGS_TEXT } from './settings-text';

interface TabColumnProps {
  activeTab: SettingsTabId;
  onTabChange: (tab: SettingsTabId) => void;
  text: typeof SETTINGS_TEXT.en;
}

/** The tabs of the settings; icons alone where the window is narrow. */
export function TabColumn({ activeTab, onTabChange, text }: TabColumnProps) {
  const hasRoom = useIsWindowWide(800);
  return (
    <nav
      aria-label={text.title}
      onKeyDown={moveFocusWithArrows}
      className={classNames(
        'flex h-full shrink-0 flex-col gap-0.5 overflow-y-auto border-r bg-rail p-2',
        hasRoom ? 'w-48' : 'w-12 [scrollbar-width:none]',
      )}
    >
      {hasRoom && (
        <h2 className="px-2.5 pt-2 pb-1.5 text-2xs font-semibold tracking-wider text-faint uppercase">
          {text.title}
        </h2>
      )}
      {SETTINGS_TABS.map(({ id, labelKey, icon }) => (
        <button
          key={id}
          type="button"
          aria-label={text[labelKey]}
          aria-current={id === activeTab ? 'page' : undefined}
          data-tip={hasRoom ? undefined : text[labelKey]}
          data-tip-side="right"
          onClick={() => onTabChange(id)}
          className={classNames(
            'relative flex h-8 shrink-0 items-center gap-2.5 rounded-md text-sm transition-colors select-none focus-visible:-outline-offset-2 [&>svg]:shrink-0',
            hasRoom ? 'px-2.5' : 'justify-center',
            id === activeTab
              ? 'bg-primary/10 font-semibold text-primary'
              : 'text-muted-foreground hover:bg-accent hover:text-accent-foreground',
          )}
        >
          {id === activeTab && (
            <span className="absolute inset-y-1.5 left-0 w-[3px] rounded-full bg-primary" />
          )}
          {icon}
          {hasRoom && <span className="truncate">{text[labelKey]}</span>}
        </button>
      ))}
    </nav>
  );
}
