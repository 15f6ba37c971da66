/*
 * Compares folders by the average number of links in their notes, as horizontal bars. The averages
 * arrive ready. The builder only names the folders and puts names and values into two lists of
 * equal order, which the chart pairs by position. The component lets the card grow with the number
 * of folders, and gives a reason in place of bars when there are none.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { FolderLinkDensity } from '../../../services/analytics/health';
import {
  axisLabelStyle,
  axisLineStyle,
  axisNameStyle,
  horizontalGradient,
  splitLineStyle,
  tooltipDefaults,
} from './chart-styles';
import { CHART_TEXT, type ChartText, nameFolder } from './chart-texts';
import { ChartCard } from './ChartCard';
import { tooltipOf } from './tooltip';

export function LinkDensityByFolder({ data }: { data: FolderLinkDensity[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  // Each folder gets 28 pixels, but the card is at least 180 high: 6 folders stay at 180, 10 take
  // 280. The axes are drawn even without folders, with the reason over them.
  return (
    <ChartCard
      title={text.linkDensity}
      option={option}
      height={Math.max(180, data.length * 28)}
      emptyReason={data.length === 0 && 'noFullFolder'}
    />
  );
}

/**
 * The first folder is the lowest bar, since a vertical category axis starts at the bottom. An
 * interval of 0 keeps the name of each folder; names are cut at 100 pixels to fit the 120 left
 * free beside the bars.
 */
function buildOption(data: FolderLinkDensity[], theme: ChartTheme, text: ChartText): object {
  return {
    tooltip: {
      ...tooltipDefaults(theme),
      trigger: 'axis',
      axisPointer: { type: 'shadow' },
      // With an axis trigger the chart passes a list, one item per series. There is one series
      // here, and the check covers an empty list.
      formatter: ([bar]: { name: string; value: number }[]) =>
        bar && tooltipOf(bar.name, [text.averageLinksAre, String(bar.value)]),
    },
    grid: { left: 120, right: 16, top: 8, bottom: 40 },
    xAxis: {
      type: 'value',
      name: text.averageLinks,
      nameLocation: 'middle',
      nameGap: 24,
      ...axisNameStyle(theme),
      axisLabel: axisLabelStyle(theme, { hideOverlap: true }),
      splitLine: splitLineStyle(theme),
    },
    yAxis: {
      type: 'category',
      data: data.map(({ folder }) => nameFolder(folder, text)),
      axisLabel: axisLabelStyle(theme, { interval: 0, width: 100, overflow: 'truncate' }),
      axisLine: axisLineStyle(theme),
      axisTick: { show: false },
    },
    series: [
      {
        type: 'bar',
        data: data.map(({ density }) => density),
        barMaxWidth: 20,
        itemStyle: {
          borderRadius: [0, 4, 4, 0],
          color: horizontalGradient(theme.gradientEnd, theme.gradientStart),
        },
      },
    ],
  };
}
