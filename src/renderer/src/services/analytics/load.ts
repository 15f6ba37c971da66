/*
 * Loads the dashboard's data in two entry points: `fetchAnalytics` for what follows the filter,
 * and `fetchFilterChoices` for the tags and folders a filter can offer. The first runs its queries
 * in two rounds, because the health data needs the finished metrics.
 */
import { queryRows } from './db-query';
import { type AnalyticsFilters, buildWhereClause } from './filters';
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

/** Everything that depends on the filter. */
export interface FilteredData {
  metrics: VaultMetrics;
  trend: WeekOfNotes[];
  distribution: NamedCount[];
  heatmap: DayCount[];
  heatmapWords: DayCount[];
  pareto: TagShare[];
  dayOfWeek: WeekdayCount[];
  freshnessBar: AgeBandCount[];
  health: HealthData;
  writing: WritingData;
}

/** Everything that the dashboard shows. */
export interface AnalyticsData extends FilteredData {
  /**
   * `fetchAnalytics` does not return this, so it has to be added to its result to make a complete
   * `AnalyticsData`.
   */
  noteTypeDistribution: NamedCount[];
}

export async function fetchAnalytics(filters: AnalyticsFilters): Promise<FilteredData> {
  // The names on the left match the calls by position, so both lists must change together.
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
  // Waits for the first round because the health score is computed from `metrics`.
  const [health, writing] = await Promise.all([fetchHealthData(filters, metrics), fetchWritingData(filters)]);
  const series = { trend, distribution, heatmap, heatmapWords, pareto, dayOfWeek, freshnessBar };
  return { metrics, ...series, health, writing };
}

export interface FilterChoices {
  allTags: string[];
  allFolders: string[];
}

/** Without a limit of their own the statements would leave out all tags but the first 200. */
const ALL_CHOICES = 'LIMIT 10000';

export async function fetchFilterChoices(memoryFolder?: string): Promise<FilterChoices> {
  // With no folder chosen, a given memory folder is excluded: for "Memory", paths between
  // "Memory/" and "Memory0" drop out, and so do tags found only there.
  const { where, params } = buildWhereClause({ tags: [], folders: [], dateRange: 'all', memoryFolder });
  // Only the tags use this clause. The folder list stays complete, so that the memory's folder can
  // still be chosen, which is what brings its notes back into the counts.
  const [tags, folders] = await Promise.all([
    queryRows(
      `SELECT DISTINCT tag FROM notes JOIN note_tags ON note_tags.path = notes.path ${where} ORDER BY tag ${ALL_CHOICES}`,
      params,
    ),
    queryRows(`SELECT DISTINCT folder FROM notes ORDER BY folder ${ALL_CHOICES}`),
  ]);
  return {
    allTags: tags.map((row) => row.text('tag')),
    allFolders: folders.map((row) => row.text('folder')),
  };
}
