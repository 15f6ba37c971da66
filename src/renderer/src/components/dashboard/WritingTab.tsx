/*
 * Lays out the writing part of the dashboard from one analytics object, handing each card its own
 * piece and calculating nothing. The heatmap gets note counts and word counts together, which is
 * what lets it offer a switch between them.
 */
import type { AnalyticsData } from '../../services/analytics/load';
import { CreationTimeline } from './charts/CreationTimeline';
import { DayOfWeekRadar } from './charts/DayOfWeekRadar';
import { HeatmapChart } from './charts/HeatmapChart';
import { WeeklyOutputTrend } from './charts/WeeklyOutputTrend';
import { WritingMetricCards } from './WritingMetricCards';

export function WritingTab({ data }: { data: AnalyticsData }) {
  return (
    <div className="flex flex-col gap-4">
      <WritingMetricCards writing={data.writing} />
      <HeatmapChart data={data.heatmap} wordsData={data.heatmapWords} />
      <div className="grid gap-4 @2xl:grid-cols-[7fr_5fr]">
        <WeeklyOutputTrend data={data.writing.weeklyTrend24} />
        <DayOfWeekRadar data={data.dayOfWeek} />
      </div>
      <CreationTimeline data={data.writing.creationTimeline} />
    </div>
  );
}
