/*
 * Shows tags as bars of their use with a line for the cumulative share, each on its own vertical
 * axis. Counts and percentages arrive ready and are drawn in the order given, so the data must
 * already be sorted for the line to make sense. The builder makes three series from the same list:
 * bars, line, and invisible points that carry the figures above the bars. The number of tags
 * decides whether those figures appear and how large the names are.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { TagShare } from '../../../services/analytics/overview';
import {
  axisLabelStyle,
  axisLineStyle,
  axisNameStyle,
  cutText,
  getCardColor,
  legendStyle,
  plotArea,
  splitLineStyle,
  tooltipDefaults,
} from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';

/**
 * Up to 15 tags have figures above their bars and names in size 10. From the sixteenth on the
 * figures go and the names shrink to 9.
 */
const MOST_LABELS = 15;

export function ParetoChart({ data }: { data: TagShare[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  // Keeps the option the same object between renders, as the card asks.
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return (
    <ChartCard
      title={text.paretoTags}
      option={option}
      height={260}
      emptyReason={data.length === 0 && 'noTag'}
    />
  );
}

/**
 * The left axis belongs to the counts and has no steps below 1, since there are no half uses. The
 * right one is fixed from 0 to 100 and draws no grid lines, which would cross those of the left.
 * Bars and figures use the left axis by default, so each figure sits at the top of its bar; only
 * the line names the right one. The points of the figures have size 0 and stay out of the tooltip,
 * where each count would otherwise appear twice.
 */
function buildOption(data: TagShare[], theme: ChartTheme, text: ChartText): object {
  // What both vertical axes have in common; each adds its name, labels and grid lines.
  const valueAxis = { type: 'value', ...axisNameStyle(theme) };
  return {
    tooltip: { ...tooltipDefaults(theme), trigger: 'axis' },
    legend: { ...legendStyle(theme), top: 0, data: [text.count, text.cumulativePercent] },
    grid: plotArea({ top: 28 }),
    xAxis: {
      type: 'category',
      data: data.map(({ tag }) => tag),
      axisLabel: axisLabelStyle(theme, {
        interval: 0,
        fontSize: data.length > MOST_LABELS ? 9 : 10, // or the slanting names touch each other
        rotate: 30,
        // Shortens only the painted name. The category keeps the whole tag.
        formatter: (tag: string) => cutText(tag, 12),
      }),
      axisLine: axisLineStyle(theme),
      axisTick: { show: false },
    },
    yAxis: [
      {
        ...valueAxis,
        name: text.count,
        minInterval: 1,
        axisLabel: axisLabelStyle(theme),
        splitLine: splitLineStyle(theme),
      },
      {
        ...valueAxis,
        name: '%',
        min: 0,
        max: 100,
        axisLabel: axisLabelStyle(theme, { formatter: '{value}%' }),
        splitLine: { show: false },
      },
    ],
    series: [
      {
        name: text.count,
        type: 'bar',
        data: data.map(({ count }) => count),
        barWidth: '60%',
        barMaxWidth: 40,
        color: theme.palette[0],
        itemStyle: { borderRadius: [4, 4, 0, 0] },
      },
      {
        name: text.cumulativePercent,
        type: 'line',
        yAxisIndex: 1,
        data: data.map(({ cumulativePercent }) => cumulativePercent),
        symbol: 'circle',
        symbolSize: 5,
        lineStyle: { width: 2 },
        color: theme.palette[3],
      },
      {
        // The figures above the bars, as a series of their own: those of the bars would lie under the line. The legend
        // hides both, because they have the same name.
        name: text.count,
        type: 'scatter',
        data: data.length <= MOST_LABELS ? data.map(({ count }) => count) : [],
        symbolSize: 0,
        itemStyle: { opacity: 1 },
        silent: true,
        tooltip: { show: false },
        z: 3,
        label: {
          show: true,
          position: 'top',
          formatter: '{c}',
          fontSize: 9,
          color: theme.subtextColor,
          textBorderColor: getCardColor(),
          textBorderWidth: 3,
        },
      },
    ],
  };
}
