import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { FolderLinkDensity } from '../../../services/analytics/health';
import {
  axisLabelStyle,
  axisLineStyle,
  axisNameStyle,
  horizontalGradient,
  splitLineStyle,
  tooltipDefaults,
} from './chart-styles';
import type { ChartTheme } from './chart-theme';
import { ChartCard } from './ChartCard';
import { tooltipOf } from './tooltip';

export function LinkDensityByFolder({ data }: { data: FolderLinkDensity[] }) {
  const theme = useChartTheme();
  const option = useMemo(() => buildOption(data, theme), [data, theme]);
  return (
    <ChartCard
      title="Link Density by Folder"
      option={option}
      height={Math.max(180, data.length * 28)}
      emptyReason={data.length === 0 && 'noFullFolder'}
    />
  );
}

function buildOption(data: FolderLinkDensity[], theme: ChartTheme): object {
  return {
    tooltip: {
      ...tooltipDefaults(theme),
      trigger: 'axis',
      axisPointer: { type: 'shadow' },
      formatter: ([bar]: { name: string; value: number }[]) =>
        bar && tooltipOf(bar.name, ['Avg Links: ', String(bar.value)]),
    },
    grid: { left: 120, right: 16, top: 8, bottom: 40 },
    xAxis: {
      type: 'value',
      name: 'Avg Links',
      nameLocation: 'middle',
      nameGap: 24,
      ...axisNameStyle(theme),
      axisLabel: axisLabelStyle(theme, { hideOverlap: true }),
      splitLine: splitLineStyle(theme),
    },
    yAxis: {
      type: 'category',
      data: data.map(({ folder }) => folder),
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
