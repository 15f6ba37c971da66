/*
 * Draws the tab bar of the dashboard with translated labels and puts the given content below it.
 * The parent holds the active tab and decides what the children are; a click merely reports the
 * new id.
 */
import { ChartColumn, HeartPulse, PenLine } from 'lucide-react';
import type { ReactNode } from 'react';

import { useLanguage } from '../../lib/language';
import { Tabs } from '../ui/Tabs';
import { DASHBOARD_TEXT } from './dashboard-texts';

/**
 * The constant assertion keeps the literals: the type of the tab ids is derived from them, and
 * text must be a known key of the dashboard texts.
 */
const TABS = [
  { id: 'overview', Icon: ChartColumn, text: 'overview' },
  { id: 'health', Icon: HeartPulse, text: 'vaultHealth' },
  { id: 'writing', Icon: PenLine, text: 'writing' },
] as const;

export type DashboardTabId = (typeof TABS)[number]['id'];

interface DashboardTabsProps {
  activeTab: DashboardTabId;
  onChange: (tab: DashboardTabId) => void;
  /** The content of the active tab. */
  children: ReactNode;
}

export function DashboardTabs({ activeTab, onChange, children }: DashboardTabsProps) {
  const language = useLanguage();
  const tabs = TABS.map(({ id, Icon, text }) => ({
    value: id,
    label: DASHBOARD_TEXT[language][text],
    icon: <Icon />,
  }));
  return (
    <Tabs value={activeTab} onValueChange={onChange} tabs={tabs}>
      {children}
    </Tabs>
  );
}
