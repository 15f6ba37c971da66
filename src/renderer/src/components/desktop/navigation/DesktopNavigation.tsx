/*
 * Lays out the rail from top to bottom: the app's mark, the scrolling groups of tabs, then the
 * account, the system tabs and the button that collapses the rail. It keeps no choice of its own:
 * the active tab and the wish for an expanded rail come in as props, and clicks go back through
 * `onTabChange` and `onExpandedChange`. The width of the window can overrule that wish. Tabs in
 * both areas are built by the same function, so they behave alike.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';

import { CLOUD_BASE_URL } from '../../../../../shared/cloud';
import type { CloudCredentials } from '../../../hooks/useCloudAuth';
import { useIsWindowWide } from '../../../hooks/useIsWindowWide';
import { useOneTabStop } from '../../../hooks/useOneTabStop';
import { classNames } from '../../../lib/class-names';
import { useLanguage } from '../../../lib/language';
import { AccountChip } from './AccountChip';
import { FadingText } from './FadingText';
import { RailButton } from './RailButton';
import { getTabs, GROUP_LABELS, SYSTEM_TABS, TAB_GROUPS, type TabId } from './tabs';

const TEXT = {
  en: { navigation: 'Navigation', collapse: 'Collapse Nav', expand: 'Expand Nav' },
  zh: { navigation: '导航', collapse: '收起导航', expand: '展开导航' },
};

interface DesktopNavigationProps {
  activeTab: TabId;
  isExpanded: boolean;
  /**
   * Complete by its type: a new `TabId` needs a label before this compiles.
   */
  labels: Record<TabId, string>;
  onTabChange: (tab: TabId) => void;
  onExpandedChange: (expanded: boolean) => void;
  cloudSignedIn: boolean;
  cloudAccountEmail: string;
  /**
   * This and the other account props are not used here; they are gathered in `account` and passed
   * on to `AccountChip`.
   */
  onCloudSignIn: (credentials: CloudCredentials) => Promise<boolean>;
  onCloudSignOut: () => Promise<void>;
}

/** The navigation rail, the sidebar at the left. Collapsing hides only the labels; the icons keep their place. */
export function DesktopNavigation({
  activeTab,
  isExpanded: wantsExpanded,
  labels,
  onTabChange,
  onExpandedChange,
  ...account
}: DesktopNavigationProps) {
  const language = useLanguage();
  const text = TEXT[language];
  // In a window without room the button for expanding is left out as well, since pressing it would
  // change nothing to be seen.
  const hasRoom = useIsWindowWide(640);
  // `column` is spread on the `nav` element, and `tabIndexOf` sets the `tabIndex` of each button
  // in it. Only the active tab passes true; the account and the collapse button pass false. A
  // button added to the rail needs its index from here too.
  const { column, tabIndexOf } = useOneTabStop();
  // The wish itself is left alone: a rail wanted expanded collapses when the window gets narrow
  // and expands again once there is room, without a call to `onExpandedChange`.
  const isExpanded = wantsExpanded && hasRoom;
  const Chevron = isExpanded ? ChevronLeft : ChevronRight;
  // Used for the upper groups and for the system tabs. The order of the buttons is that of
  // `getTabs`, and `data-view` puts the id of the tab into the page.
  const tabButtons = (ids: readonly TabId[]) =>
    getTabs(ids).map(({ id, icon: Icon }) => (
      <RailButton
        key={id}
        data-view={id}
        label={labels[id]}
        isExpanded={isExpanded}
        isActive={id === activeTab}
        tabIndex={tabIndexOf(id === activeTab)}
        onClick={() => onTabChange(id)}
      >
        <Icon />
      </RailButton>
    ));

  // The width is animated while the contents are clipped, so labels do not spill over the view
  // during the change. The account button is present only when a base address of the cloud service
  // is set.
  return (
    <nav
      aria-label={text.navigation}
      {...column}
      className={classNames(
        'flex h-full shrink-0 flex-col overflow-hidden border-r bg-rail transition-[width] duration-slow ease-out',
        isExpanded ? 'w-50' : 'w-13',
      )}
    >
      <div className="drag-region flex h-9 shrink-0 items-center gap-2.5 pl-4">
        <img src="/icon.svg" alt="Marigrove AI" className="size-5 shrink-0" />
        <FadingText shown={isExpanded} className="text-2xs font-semibold tracking-[0.12em] uppercase">
          Marigrove AI
        </FadingText>
      </div>
      {/* The group at the bottom stays visible; only in a very low window does the whole rail scroll. */}
      <div className="flex min-h-0 flex-1 flex-col overflow-x-hidden overflow-y-auto [scrollbar-width:none]">
        {/* Its scroll bar lies in the right margin and shows in a low window that there are more tabs. */}
        <div className="rail-tabs drag-region flex min-h-32 flex-1 flex-col gap-0.5 overflow-x-hidden overflow-y-auto pt-1 pb-1 pl-2">
          {TAB_GROUPS.map(({ id, tabs }, place) => (
            <Group key={id} label={GROUP_LABELS[id][language]} isExpanded={isExpanded} isFirst={place === 0}>
              {tabButtons(tabs)}
            </Group>
          ))}
        </div>
        <div className="flex shrink-0 flex-col gap-0.5 px-2 pt-1.5 pb-2">
          {CLOUD_BASE_URL && (
            <AccountChip tabIndex={tabIndexOf(false)} isExpanded={isExpanded} {...account} />
          )}
          <Group label={GROUP_LABELS.system[language]} isExpanded={isExpanded}>
            {tabButtons(SYSTEM_TABS)}
          </Group>
          {hasRoom && (
            <RailButton
              label={isExpanded ? text.collapse : text.expand}
              isExpanded={isExpanded}
              aria-expanded={isExpanded}
              tabIndex={tabIndexOf(false)}
              onClick={() => onExpandedChange(!isExpanded)}
            >
              <Chevron />
            </RailButton>
          )}
        </div>
      </div>
    </nav>
  );
}

interface GroupProps {
  label: string;
  isExpanded: boolean;
  /**
   * Matters only in a collapsed rail, where the heading of the first group shrinks to no height
   * and the others keep a little for their line. An expanded rail gives each heading the same
   * height. The system group leaves it unset and so has a line above it.
   */
  isFirst?: boolean;
  children: ReactNode;
}

/** A group of tabs. In a collapsed rail a separator line replaces its name, except above the first group. */
function Group({ label, isExpanded, isFirst = false, children }: GroupProps) {
  // The `aria-label` keeps the group's name available in a collapsed rail, where `FadingText`
  // hides the visible one from screen readers. The separator line stays in place when expanded and
  // is only made transparent, so that it can fade in both directions.
  return (
    <div role="group" aria-label={label} className="flex flex-col gap-0.5">
      <div
        className={classNames(
          'relative flex shrink-0 items-center overflow-hidden transition-[height] duration-slow ease-out',
          isExpanded ? 'h-7' : isFirst ? 'h-0' : 'h-3',
        )}
      >
        {!isFirst && (
          <span
            className={classNames(
              'absolute inset-x-2.5 h-px bg-border transition-opacity duration-base',
              isExpanded && 'opacity-0',
            )}
          />
        )}
        <FadingText
          shown={isExpanded}
          className="px-2.5 pt-1 text-2xs font-medium tracking-wider text-faint uppercase"
        >
          {label}
        </FadingText>
      </div>
      {children}
    </div>
  );
}
