/*
 * Draws the words of each week as a smoothed line over a gradient, with a dashed moving average on
 * the same axis. The component feeds data, theme and texts into buildOption and gives the result
 * to ChartCard. Each legend entry must equal the name of its series, because the chart library
 * pairs them by name.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { WeekOfWords } from '../../../services/analytics/writing';
import {
  axisLabelStyle,
  axisLineStyle,
  axisNameStyle,
  legendStyle,
  plotArea,
  splitLineStyle,
  tooltipDefaults,
  verticalGradient,
} from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';
import { movingAverage } from './moving-average';

/**
 * The texts for the average and its legend entry say four weeks too, so a change here needs a
 * change there.
 */
const AVERAGED_WEEKS = 4;

export function WeeklyOutputTrend({ data }: { data: WeekOfWords[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return <ChartCard title={text.weeklyOutput} option={option} height={260} />;
}

function buildOption(data: WeekOfWords[], theme: ChartTheme, text: ChartText): object {
  // Taken out once, because the line and the average both need it. movingAverage returns one value
  // per week, null for the first three: 100, 200, 300, 400 give null, null, null, 250, so the
  // dashed line starts at the fourth week.
  const words = data.map((week) => week.words);
  // The monotone smoothing keeps both curves from swinging beyond their values between two weeks.
  const line = { type: 'line', smooth: true, smoothMonotone: 'x' };
  return {
    tooltip: { ...tooltipDefaults(theme), trigger: 'axis' },
    legend: { ...legendStyle(theme), top: 0, data: [text.words, text.movingAverage] },
    grid: plotArea({ top: 28 }),
    xAxis: {
      type: 'category',
      data: data.map(({ week }) => week),
      axisLabel: axisLabelStyle(theme, { rotate: 30, fontSize: 9 }),
      axisLine: axisLineStyle(theme),
      axisTick: { show: false },
    },
    yAxis: {
      type: 'value',
      name: text.words,
      ...axisNameStyle(theme),
      axisLabel: axisLabelStyle(theme),
      splitLine: splitLineStyle(theme),
    },
    series: [
      {
        ...line,
        name: text.words,
        data: words,
        symbol: 'circle',
        symbolSize: 4,
        lineStyle: { width: 2 },
        color: theme.palette[0],
        areaStyle: { color: verticalGradient(theme.gradientStartRgba, theme.gradientEndRgba) },
      },
      {
        ...line,
        name: text.movingAverage,
        data: movingAverage(words, AVERAGED_WEEKS),
        symbol: 'none',
        lineStyle: { width: 2, type: 'dashed' },
        color: theme.palette[3],
      },
    ],
  };
}
