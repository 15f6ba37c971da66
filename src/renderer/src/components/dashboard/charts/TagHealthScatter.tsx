/*
 * Sets how often a tag is used against the average age of its notes, one bubble per tag. The
 * component memoizes the option and gives the card a reason to show when there are no tags. In the
 * builder each tag becomes a tuple that position, size and tooltip all read, and sizes are
 * relative to the most used tag.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { TagAge } from '../../../services/analytics/health';
import {
  axisLabelStyle,
  axisLineStyle,
  axisNameStyle,
  diagonalGradient,
  getCardColor,
  plotArea,
  splitLineStyle,
  tooltipDefaults,
} from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';
import { tooltipOf } from './tooltip';

export function TagHealthScatter({ data }: { data: TagAge[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return (
    <ChartCard
      title={text.tagHealth}
      option={option}
      height={240}
      emptyReason={data.length === 0 && 'noSharedTag'}
    />
  );
}

/**
 * Pixels across the biggest bubble. The space at the top and right is half of it, 20, so that a
 * bubble at the edge is not cut off.
 */
const LARGEST = 40;

/**
 * The first two are x and y for the chart; the tag is there for the tooltip. The size function and
 * the tooltip read by position, so the order must stay the same in all places.
 */
type Bubble = [uses: number, days: number, tag: string];

function buildOption(data: TagAge[], theme: ChartTheme, text: ChartText): object {
  // At least 1, so that an empty list gives a usable number and tags without uses do not lead to a
  // division by zero.
  const most = Math.max(1, ...data.map(({ count }) => count));
  // Shared by both axes. The horizontal one replaces `axisLabel` with a copy that has a wider
  // margin, which works only because it does so after the spread.
  const valueAxis = {
    type: 'value',
    ...axisNameStyle(theme),
    nameLocation: 'middle',
    axisLabel: axisLabelStyle(theme, { hideOverlap: true }),
    axisLine: axisLineStyle(theme),
    splitLine: splitLineStyle(theme),
  };
  return {
    tooltip: {
      ...tooltipDefaults(theme),
      formatter: ({ value: [uses, days, tag] }: { value: Bubble }) =>
        tooltipOf({ strong: tag }, text.usage(uses), text.averageAge(days)),
    },
    grid: plotArea({ top: LARGEST / 2, right: LARGEST / 2 }),
    xAxis: {
      ...valueAxis,
      name: text.usageAxis,
      // Below the bubbles of tags that were used today, half of which hang over the axis.
      axisLabel: { ...valueAxis.axisLabel, margin: LARGEST / 2 + 4 },
    },
    yAxis: { ...valueAxis, name: text.ageAxis },
    series: [
      {
        type: 'scatter',
        data: data.map(({ count, avgFreshnessDays, tag }): Bubble => [count, avgFreshnessDays, tag]),
        // The width grows in step with the uses: if the top tag has 20, it gets 40 pixels and a
        // tag with 10 gets 20. Tags with 4 or fewer stay at 8, large enough to point at.
        symbolSize: ([uses]: Bubble) => Math.max(8, (uses / most) * LARGEST),
        itemStyle: {
          color: diagonalGradient(theme.palette[0]!, theme.palette[4]!),
          opacity: 0.7,
        },
        emphasis: { itemStyle: { opacity: 1, borderColor: getCardColor(), borderWidth: 2 } },
      },
    ],
  };
}
