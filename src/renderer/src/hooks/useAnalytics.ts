import { useCallback, useEffect, useMemo, useRef, useState } from 'react';

import { FAILURES, textOf } from '../../../shared/failures';
import { memoryFolderOf } from '../../../shared/memory-folder';
import type { AnalyticsFilters } from '../services/analytics/filters';
import {
  type AnalyticsData,
  fetchAnalytics,
  fetchFilterChoices,
  type FilterChoices,
  type FilteredData,
} from '../services/analytics/load';
import { fetchFileTypeDistribution, type NamedCount } from '../services/analytics/overview';

interface Answer {
  data: FilteredData | null;
  error: string | null;
  /** What it answers; none while a refresh loads the same filter again. */
  filters?: AnalyticsFilters;
}

/** The figures of the vault for a filter; another filter record loads them anew. */
export function useAnalytics(filters: AnalyticsFilters) {
  const [answer, setAnswer] = useState<Answer>({ data: null, error: null });
  const [choices, setChoices] = useState<FilterChoices>({ allTags: [], allFolders: [] });
  const [fileTypes, setFileTypes] = useState<NamedCount[]>([]);
  /** Resolves when the index holds all notes; a refresh replaces it. */
  const [index, setIndex] = useState(waitForFirstIndex);
  const lastStarted = useRef(0);

  useEffect(() => {
    const number = ++lastStarted.current;
    void loadAnalytics(filters, index).then((result) => {
      // Of two overlapping loads the one started last wins, whichever answers first.
      if (number !== lastStarted.current) return;
      setAnswer(({ data }) => ({ data, error: null, ...result, filters }));
    });
  }, [filters, index]);

  useEffect(() => {
    let current = true;
    // No filter changes these.
    void index
      .then(async () => fetchFilterChoices(await readMemoryFolder()))
      .then((found) => current && setChoices(found));
    void fetchFileTypeDistribution().then((found) => current && setFileTypes(found));
    return () => {
      current = false;
    };
  }, [index]);

  /** Reads all changed notes into the index, then loads everything again. */
  const refresh = useCallback(async () => {
    await window.api.dbFullSync().catch(() => {}); // the figures of the last sync are better than none
    setAnswer(({ data, error }) => ({ data, error }));
    setIndex(Promise.resolve());
  }, []);

  const data = useMemo(
    (): AnalyticsData | null => answer.data && { ...answer.data, noteTypeDistribution: fileTypes },
    [answer.data, fileTypes],
  );
  const loading = answer.filters !== filters;
  return { data, loading, error: loading ? null : answer.error, ...choices, refresh };
}

async function loadAnalytics(filters: AnalyticsFilters, index: Promise<void>): Promise<Partial<Answer>> {
  if (!window.api?.dbQuery) return {};
  try {
    await index;
    const { initError } = await window.api.dbGetStatus();
    if (initError) throw new Error(initError); // every query would answer that there is nothing
    return { data: await fetchAnalytics({ ...filters, memoryFolder: await readMemoryFolder() }) };
  } catch (error) {
    return { error: (error instanceof Error && error.message) || textOf(FAILURES.figuresNotLoaded) };
  }
}

async function readMemoryFolder(): Promise<string | undefined> {
  try {
    return memoryFolderOf(await window.api.memoryGetConfig());
  } catch {
    return undefined;
  }
}

/** Until the first sync of a vault has ended, its index holds a part of the notes. */
async function waitForFirstIndex(): Promise<void> {
  try {
    const { lastFullSync } = await window.api.dbGetStatus();
    if (!lastFullSync) await window.api.dbFullSync();
  } catch {
    // The status tells the failure after this.
  }
}
