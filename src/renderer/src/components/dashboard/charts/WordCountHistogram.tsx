/*
 * Draws a histogram of notes by length, one bar for each band in the order in which the data gives
 * them. The component passes the bands with theme and texts to buildOption, and ChartCard shows
 * the result. Nothing is counted or sorted here.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { LengthBandCount } from '../../../services/analytics/health';
import {
  axisLabelStyle,
  axisLineStyle,
  axisNameStyle,
  plotArea,
  splitLineStyle,
  tooltipDefaults,
  verticalGradient,
} from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';

export function WordCountHistogram({ data }: { data: LengthBandCount[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  // A render that changes none of the three inputs hands ChartCard the same object again.
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return <ChartCard title={text.lengthDistribution} option={option} height={240} />;
}

/**
 * An axis label interval of 0 makes the library write the name of every band instead of leaving
 * some out. The gradient in itemStyle takes precedence over the plain colour of the series when
 * the bars are painted.
 */
function buildOption(data: LengthBandCount[], theme: ChartTheme, text: ChartText): object {
  return {
    tooltip: { ...tooltipDefaults(theme), trigger: 'axis', axisPointer: { type: 'shadow' } },
    grid: plotArea(),
    xAxis: {
      type: 'category',
      data: data.map(({ range }) => range),
      axisLabel: axisLabelStyle(theme, { interval: 0 }),
      axisLine: axisLineStyle(theme),
      axisTick: { show: false },
    },
    yAxis: {
      type: 'value',
      name: text.notes,
      ...axisNameStyle(theme),
      minInterval: 1,
      axisLabel: axisLabelStyle(theme),
      splitLine: splitLineStyle(theme),
    },
    series: [
      {
        type: 'bar',
        data: data.map(({ count }) => count),
        barMaxWidth: 50,
        color: theme.gradientStart,
        itemStyle: {
          borderRadius: [6, 6, 0, 0],
          color: verticalGradient(theme.gradientStart, theme.gradientEnd),
        },
      },
    ],
  };
}
