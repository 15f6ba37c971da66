/*
 * Offers a folder, a tag and a period to filter the dashboard by, and a button that reads the data
 * again. The filters belong to the parent: a choice goes up as a new filters object and comes back
 * through the props. The component itself remembers only how many refreshes are running, which
 * drives the spinning icon.
 */
import { RefreshCw } from 'lucide-react';
import { type ReactNode, useState } from 'react';

import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import type { AnalyticsFilters, DateRange } from '../../services/analytics/filters';
import { IconButton } from '../ui/Button';
import { Select } from '../ui/Input';
import { CHART_TEXT, nameFolder } from './charts/chart-texts';
import { DASHBOARD_TEXT, DATE_OPTIONS } from './dashboard-texts';

/** Of the spinning icon: a small vault is read too fast to see that anything has happened. */
const ONE_TURN_MS = 900;

interface DashboardFiltersBarProps {
  /**
   * Folders and tags are lists, but the bar shows the first entry and replaces the whole list with
   * the next choice.
   */
  filters: AnalyticsFilters;
  /**
   * Receives the complete filters with one field replaced, not just the change.
   */
  onChange: (filters: AnalyticsFilters) => void;
  allTags: string[];
  allFolders: string[];
  onRefresh: () => Promise<void>;
}

export function DashboardFiltersBar({
  filters,
  onChange,
  allTags,
  allFolders,
  onRefresh,
}: DashboardFiltersBarProps) {
  const language = useLanguage();
  const text = DASHBOARD_TEXT[language];
  const [refreshes, setRefreshes] = useState(0); // how many are running: the button stays usable meanwhile
  const refresh = async () => {
    // Updated from the previous count, because overlapping refreshes would otherwise each write
    // the number they saw when clicked.
    setRefreshes((count) => count + 1);
    // Waits for the slower of the two: a read of 200 ms keeps the icon turning for 900 ms, one of
    // 3 seconds for 3 seconds.
    await Promise.all([onRefresh(), new Promise((resolve) => setTimeout(resolve, ONE_TURN_MS))]);
    setRefreshes((count) => count - 1);
  };
  // The option for everything has an empty value and becomes an empty list, which means no
  // restriction; a name becomes a list of one.
  const choice = (value: string) => (value ? [value] : []);
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
      <Filter
        label={text.folder}
        value={filters.folders[0] ?? ''}
        onChange={(folder) => onChange({ ...filters, folders: choice(folder) })}
      >
        <NameOptions
          all={text.all}
          names={allFolders}
          chosen={filters.folders}
          describe={(name) => nameFolder(name, CHART_TEXT[language])}
        />
      </Filter>
      <Filter
        label={text.tag}
        value={filters.tags[0] ?? ''}
        onChange={(tag) => onChange({ ...filters, tags: choice(tag) })}
      >
        <NameOptions all={text.all} names={allTags} chosen={filters.tags} />
      </Filter>
      <Filter
        label={text.period}
        value={filters.dateRange}
        onChange={(range) => onChange({ ...filters, dateRange: range as DateRange })}
      >
        {DATE_OPTIONS.map(({ value, ...label }) => (
          <option key={value} value={value}>
            {label[language]}
          </option>
        ))}
      </Filter>
      <IconButton
        label={text.refreshData}
        className="ml-auto"
        aria-busy={refreshes > 0}
        onClick={() => void refresh()}
      >
        <RefreshCw className={classNames(refreshes > 0 && 'animate-spin')} />
      </IconButton>
    </div>
  );
}

interface FilterProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
  children: ReactNode;
}

/**
 * The select sits inside its label, which ties the two together without an id.
 */
const Filter = ({ label, value, onChange, children }: FilterProps) => (
  <label className="flex items-center gap-2 text-sm whitespace-nowrap text-muted-foreground">
    {label}
    <Select className="w-36" value={value} onChange={(event) => onChange(event.target.value)}>
      {children}
    </Select>
  </label>
);

interface NameOptionsProps {
  all: string;
  names: string[];
  /** Stays in the list after a refresh without it: otherwise "All" would stand above the figures of nothing. */
  chosen: string[];
  /**
   * Changes the visible text alone; the value of the option remains the raw name, which is what
   * the filter stores.
   */
  describe?: (name: string) => string;
}

/**
 * Merges both lists without duplicates, as the names also serve as React keys. With names a and b
 * and b chosen, b appears once; a chosen c that is no longer among the names is added at the end.
 */
const NameOptions = ({ all, names, chosen, describe = (name) => name }: NameOptionsProps) => (
  <>
    <option value="">{all}</option>
    {[...new Set([...names, ...chosen])].map((name) => (
      <option key={name} value={name}>
        {describe(name)}
      </option>
    ))}
  </>
);
