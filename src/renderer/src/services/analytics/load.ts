import { queryRows } from './db-query';
import type { AnalyticsFilters } from './filters';
import { fetchHealthData, type HealthData } from './health';
import { fetchMetrics, type VaultMetrics } from './metrics';
import {
  type AgeBandCount,
  type DayCount,
  fetchDayOfWeek,
  fetchDistribution,
  fetchFreshnessBar,
  fetchHeatmap,
  fetchHeatmapWords,
  fetchPareto,
  fetchTrend,
  type NamedCount,
  type TagShare,
  type WeekdayCount,
  type WeekOfNotes,
} from './overview';
import { fetchWritingData, type WritingData } from './writing';

/** Everything that the dashboard shows for one filter. */
export interface AnalyticsData {
  metrics: VaultMetrics;
  trend: WeekOfNotes[];
  distribution: NamedCount[];
  heatmap: DayCount[];
  heatmapWords: DayCount[];
  pareto: TagShare[];
  dayOfWeek: WeekdayCount[];
  freshnessBar: AgeBandCount[];
  noteTypeDistribution: NamedCount[];
  health: HealthData;
  writing: WritingData;
}

/** The file types are passed in, because no filter changes them. */
export async function fetchAnalytics(
  filters: AnalyticsFilters,
  fileTypes: Promise<NamedCount[]>,
): Promise<AnalyticsData> {
  const [metrics, trend, distribution, heatmap, heatmapWords, pareto, dayOfWeek, freshnessBar] =
    await Promise.all([
      fetchMetrics(filters),
      fetchTrend(filters),
      fetchDistribution(filters),
      fetchHeatmap(filters),
      fetchHeatmapWords(filters),
      fetchPareto(filters),
      fetchDayOfWeek(filters),
      fetchFreshnessBar(filters),
    ]);
  const [health, writing, noteTypeDistribution] = await Promise.all([
    fetchHealthData(filters, metrics),
    fetchWritingData(filters),
    fileTypes,
  ]);
  const series = { trend, distribution, heatmap, heatmapWords, pareto, dayOfWeek, freshnessBar };
  return { metrics, ...series, noteTypeDistribution, health, writing };
}

export interface FilterChoices {
  allTags: string[];
  allFolders: string[];
}

export async function fetchFilterChoices(): Promise<FilterChoices> {
  const [tags, folders] = await Promise.all([
    queryRows('SELECT DISTINCT tag FROM note_tags ORDER BY tag'),
    queryRows('SELECT DISTINCT folder FROM notes ORDER BY folder'),
  ]);
  return {
    allTags: tags.map((row) => row.text('tag')),
    allFolders: folders.map((row) => row.text('folder')),
  };
}
