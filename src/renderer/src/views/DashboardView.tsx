/*
 * Renders the analytics dashboard: the filters held here go into useAnalytics, and its result
 * decides between an error screen, a skeleton, an empty notice and the tabs. The order of these
 * checks matters, because an error wins over data that is still there, and the skeleton alone is
 * shown only while there is no data yet. Later loads keep the tabs mounted and cover them once
 * useIsSlow reports true.
 */
import { CircleAlert } from 'lucide-react';
import { useState } from 'react';

import { describeFailure } from '../../../shared/describe-failure';
import { DASHBOARD_TEXT } from '../components/dashboard/dashboard-texts';
import { DashboardFiltersBar } from '../components/dashboard/DashboardFiltersBar';
import { DashboardSkeleton } from '../components/dashboard/DashboardSkeleton';
import { DashboardTabs, type DashboardTabId } from '../components/dashboard/DashboardTabs';
import { HealthTab } from '../components/dashboard/HealthTab';
import { OverviewTab } from '../components/dashboard/OverviewTab';
import { WritingTab } from '../components/dashboard/WritingTab';
import { MascotDashboardScroll } from '../components/mascots/MascotDashboardScroll';
import { Button } from '../components/ui/Button';
import { EmptyState } from '../components/ui/EmptyState';
import { useAnalytics } from '../hooks/useAnalytics';
import { useIsSlow } from '../hooks/useIsSlow';
import { classNames } from '../lib/class-names';
import { useLanguage } from '../lib/language';
import type { AnalyticsFilters } from '../services/analytics/filters';

void import('../lib/echarts').catch(() => {}); // preloads it during the first queries; a chart reports the error

/**
 * The active tab picks its component by a plain lookup, so the keys have to match DashboardTabId,
 * and the three components share one `data` prop.
 */
const TAB_CONTENT = { overview: OverviewTab, health: HealthTab, writing: WritingTab };

/** How the vault grows, and where it needs care. */
export function DashboardView() {
  const language = useLanguage();
  const [activeTab, setActiveTab] = useState<DashboardTabId>('overview');
  const [filters, setFilters] = useState<AnalyticsFilters>({ tags: [], folders: [], dateRange: 'all' });
  const { data, loading, error, allTags, allFolders, refresh } = useAnalytics(filters);
  const isSlow = useIsSlow(loading);

  // Comes before the checks of the data, so a failed refresh replaces the charts and the filter
  // bar. The chosen filters survive, because their state is in this component and not in the bar.
  if (error) {
    const retry = (
      <Button variant="outline" size="sm" onClick={() => void refresh()}>
        {DASHBOARD_TEXT[language].refreshData}
      </Button>
    );
    return (
      <EmptyState
        className="h-full"
        icon={<CircleAlert />}
        title={describeFailure(error, language)}
        action={retry}
      />
    );
  }
  // When older data is there, a reload goes on to the tabs instead, so that the filter bar stays
  // usable.
  if (!data && loading) return <DashboardSkeleton />;
  // Serves two cases: no data at all, where it takes the whole view, and a vault with no notes,
  // where it stands below the filters.
  const empty = (text: string) => (
    <div className="ui-empty h-full">
      <MascotDashboardScroll className="mb-3" />
      <p className="text-base font-medium">{text}</p>
    </div>
  );
  if (!data) return empty(DASHBOARD_TEXT[language].noDataAvailable);
  // JSX needs the capital letter to treat this as a component and not as an HTML tag. Another tab
  // is another component type, so React mounts it afresh.
  const Content = TAB_CONTENT[activeTab];
  return (
    <div className="dashboard relative h-full" aria-busy={loading}>
      {/* Invisible behind the placeholder, not removed, so that the focus and the scroll position stay. */}
      <div
        className={classNames(
          'h-full overflow-y-auto [scrollbar-gutter:stable]',
          isSlow && 'pointer-events-none opacity-0',
        )}
      >
        <div className="@container mx-auto max-w-6xl p-6 pt-3">
          <DashboardTabs activeTab={activeTab} onChange={setActiveTab}>
            <DashboardFiltersBar
              filters={filters}
              onChange={setFilters}
              allTags={allTags}
              allFolders={allFolders}
              onRefresh={refresh}
            />
            <div className="mt-4" inert={isSlow}>
              {/* Without notes the charts would be empty frames, and the vault "healthy". */}
              {data.metrics.totalNotes > 0 ? (
                <Content data={data} />
              ) : (
                empty(DASHBOARD_TEXT[language].noNotes)
              )}
            </div>
          </DashboardTabs>
        </div>
      </div>
      {isSlow && (
        <div className="absolute inset-0 overflow-hidden">
          <DashboardSkeleton />
        </div>
      )}
    </div>
  );
}
