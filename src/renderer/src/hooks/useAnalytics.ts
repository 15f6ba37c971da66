import { useCallback, useEffect, useRef, useState } from 'react';

import type { AnalyticsFilters } from '../services/analytics/filters';
import {
  type AnalyticsData,
  fetchAnalytics,
  fetchFilterChoices,
  type FilterChoices,
} from '../services/analytics/load';
import { fetchFileTypeDistribution, type NamedCount } from '../services/analytics/overview';

interface Answer {
  data: AnalyticsData | null;
  error: string | null;
  /** What it answers; none while a refresh loads the same filter again. */
  filters?: AnalyticsFilters;
}

/** What every load needs and no filter changes. */
interface Shared {
  index: Promise<void>;
  fileTypes: Promise<NamedCount[]>;
}

/** The figures of the vault for a filter; another filter record loads them anew. */
export function useAnalytics(filters: AnalyticsFilters) {
  const [answer, setAnswer] = useState<Answer>({ data: null, error: null });
  const [choices, setChoices] = useState<FilterChoices>({ allTags: [], allFolders: [] });
  const [shared, setShared] = useState(askShared);
  const lastStarted = useRef(0);
  const newestFilters = useRef(filters);

  /** Of two overlapping loads the one started last wins, whichever answers first. */
  const load = useCallback((from: Shared) => {
    const number = ++lastStarted.current;
    const wanted = newestFilters.current;
    return loadAnalytics(wanted, from).then((result) => {
      if (number !== lastStarted.current) return;
      setAnswer(({ data }) => ({ data, error: null, ...result, filters: wanted }));
    });
  }, []);

  useEffect(() => {
    newestFilters.current = filters;
    void load(shared);
  }, [filters, shared, load]);

  useEffect(() => {
    let current = true;
    void shared.index.then(fetchFilterChoices).then((found) => current && setChoices(found));
    return () => {
      current = false;
    };
  }, [shared]);

  /** Reads all changed notes into the index, then loads everything again. */
  const refresh = useCallback(async () => {
    await window.api.dbFullSync().catch(() => {}); // the figures of the last sync are better than none
    setAnswer(({ data, error }) => ({ data, error }));
    setShared(askShared());
  }, []);

  const loading = answer.filters !== filters;
  return { data: answer.data, loading, error: loading ? null : answer.error, ...choices, refresh };
}

const askShared = (): Shared => ({ index: waitForFirstIndex(), fileTypes: fetchFileTypeDistribution() });

async function loadAnalytics(filters: AnalyticsFilters, shared: Shared): Promise<Partial<Answer>> {
  if (!window.api?.dbQuery) return {};
  try {
    await shared.index;
    return { data: await fetchAnalytics(filters, shared.fileTypes) };
  } catch (error) {
    return { error: (error instanceof Error && error.message) || 'Failed to query analytics' };
  }
}

/** Until the first sync of a vault has ended, its index holds a part of the notes. */
async function waitForFirstIndex(): Promise<void> {
  try {
    const { lastFullSync } = await window.api.dbGetStatus();
    if (!lastFullSync) await window.api.dbFullSync();
  } catch {
    // Without an index the dashboard shows zeros; the database tab of the settings tells why.
  }
}
