/*
 * Draws the settings tabs as a column of buttons and marks the active one as the current page. The
 * component does not keep the active tab itself: a click hands the whole tab to onTabChange, and
 * the mark moves when the parent passes another id. The window width decides between names and
 * bare icons, and on mount the active button is handed to returnFocus.
 */
import { useEffect, useRef } from 'react';

import { useIsWindowWide } from '../../hooks/useIsWindowWide';
import { useOneTabStop } from '../../hooks/useOneTabStop';
import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import { returnFocus } from '../../lib/return-focus';
import { SETTINGS_TABS, type SettingsTab } from './settings-tabs';
import { SETTINGS_TEXT } from './settings-text';

interface TabColumnProps {
  /** Its id. */
  activeTab: string;
  onTabChange: (tab: SettingsTab) => void;
}

/** The tabs of the settings; icons alone where the window is narrow. */
export function TabColumn({ activeTab, onTabChange }: TabColumnProps) {
  const language = useLanguage();
  const { title } = SETTINGS_TEXT[language];
  // One flag switches the column width, the heading, the visible names and the tips, so they
  // cannot disagree.
  const hasRoom = useIsWindowWide(800);
  const { column, tabIndexOf } = useOneTabStop();
  // Only the button of the active tab gets this ref. It is filled before the effect runs, and
  // stays null if activeTab matches no tab.
  const current = useRef<HTMLButtonElement>(null);
  // The button that led here may be gone with its view, as the last one of the setup wizard is.
  useEffect(() => returnFocus(current.current), []);
  return (
    <nav
      aria-label={title}
      {...column}
      className={classNames(
        'flex h-full shrink-0 flex-col gap-0.5 overflow-y-auto border-r bg-rail p-2',
        hasRoom ? 'w-48' : 'w-12 [scrollbar-width:none]',
      )}
    >
      {hasRoom && (
        <h2 className="px-2.5 pt-2 pb-1.5 text-2xs font-semibold tracking-wider text-faint uppercase">
          {title}
        </h2>
      )}
      {SETTINGS_TABS.map((tab) => {
        const { id, icon } = tab;
        const name = tab.name[language];
        // The name is given as aria-label in both layouts, because an icon alone would leave the
        // button without one. The tip is set only where the name is not visible.
        return (
          <button
            key={id}
            ref={id === activeTab ? current : undefined}
            type="button"
            tabIndex={tabIndexOf(id === activeTab)}
            aria-label={name}
            aria-current={id === activeTab ? 'page' : undefined}
            data-tip={hasRoom ? undefined : name}
            data-tip-side="right"
            onClick={() => onTabChange(tab)}
            className={classNames('ui-entry', !hasRoom && 'justify-center px-0')}
          >
            {icon}
            {hasRoom && <span className="truncate">{name}</span>}
          </button>
        );
      })}
    </nav>
  );
}
