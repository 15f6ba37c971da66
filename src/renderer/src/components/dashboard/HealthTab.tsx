/*
 * Arranges the health figures and charts in one column, with two pairs of charts that stand side
 * by side when there is room. It computes nothing: the loaded analytics are split up and each part
 * goes to its chart.
 */
import type { AnalyticsData } from '../../services/analytics/load';
import { FreshnessHeatbar } from './charts/FreshnessHeatbar';
import { LinkDensityByFolder } from './charts/LinkDensityByFolder';
import { OrphanNotesTable } from './charts/OrphanNotesTable';
import { TagHealthScatter } from './charts/TagHealthScatter';
import { WordCountHistogram } from './charts/WordCountHistogram';
import { HealthMetricCards } from './HealthMetricCards';

/**
 * The score comes from the health part of the data, but the figures beside it from the general
 * metrics.
 */
export function HealthTab({ data: { metrics, freshnessBar, health } }: { data: AnalyticsData }) {
  return (
    <div className="flex flex-col gap-4">
      <HealthMetricCards metrics={metrics} healthScore={health.healthScore} />
      <FreshnessHeatbar data={freshnessBar} />
      <div className="grid gap-4 @4xl:grid-cols-2">
        <WordCountHistogram data={health.wordCountHistogram} />
        <LinkDensityByFolder data={health.linkDensityByFolder} />
      </div>
      <div className="grid gap-4 @4xl:grid-cols-2">
        <TagHealthScatter data={health.tagHealth} />
        <OrphanNotesTable notes={health.orphanNotes} />
      </div>
    </div>
  );
}
