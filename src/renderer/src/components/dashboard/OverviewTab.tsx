/*
 * Arranges the general figures and charts of the dashboard from top to bottom, handing each its
 * own part of the loaded analytics without changing it.
 */
import type { AnalyticsData } from '../../services/analytics/load';
import { DistributionPieChart } from './charts/DistributionPieChart';
import { HeatmapChart } from './charts/HeatmapChart';
import { NoteTypeDistribution } from './charts/NoteTypeDistribution';
import { ParetoChart } from './charts/ParetoChart';
import { TrendChart } from './charts/TrendChart';
import { MetricCards } from './MetricCards';

export function OverviewTab({ data }: { data: AnalyticsData }) {
  // The heatmap stands outside the grids to get the full width. In the widest layout the trend
  // takes two thirds of its row, as the columns are 2fr and 1fr.
  return (
    <div className="flex flex-col gap-4">
      <MetricCards metrics={data.metrics} />
      <div className="grid gap-4 @2xl:grid-cols-2 @5xl:grid-cols-[2fr_1fr]">
        <TrendChart data={data.trend} />
        <NoteTypeDistribution data={data.noteTypeDistribution} />
      </div>
      <HeatmapChart data={data.heatmap} />
      <div className="grid gap-4 @5xl:grid-cols-2">
        <DistributionPieChart data={data.distribution} />
        <ParetoChart data={data.pareto} />
      </div>
    </div>
  );
}
