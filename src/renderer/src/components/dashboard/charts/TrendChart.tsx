/*
 * Draws one chart card with two weekly figures: the notes as a smoothed line and the words as pale
 * bars. The component takes theme and texts from hooks and passes them with the weeks to
 * buildOption, whose result ChartCard receives as its option. The weeks, note counts and word
 * counts are mapped from the same array, so position ties a point, a bar and an axis label
 * together.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { WeekOfNotes } from '../../../services/analytics/overview';
import {
  axisLabelStyle,
  axisLineStyle,
  getCardColor,
  legendStyle,
  plotArea,
  splitLineStyle,
  tooltipDefaults,
} from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';

/**
 * With 12 weeks each point carries its figure, with 13 none does; the tooltip still gives the
 * values.
 */
const MOST_LABELS = 12;

export function TrendChart({ data }: { data: WeekOfNotes[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  // The same option object is kept until data, theme or texts change. The card colour is read from
  // the document while the option is built, so it is read anew only then.
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return <ChartCard title={text.trend} option={option} height={260} />;
}

function buildOption(data: WeekOfNotes[], theme: ChartTheme, text: ChartText): object {
  // Shared by both axes, where a step below 1 would put fractions beside counts. The words use the
  // second axis through yAxisIndex 1, and it draws no split lines, since two scales would give two
  // grids.
  const valueAxis = { type: 'value', axisLabel: axisLabelStyle(theme), minInterval: 1 };
  return {
    tooltip: { ...tooltipDefaults(theme), trigger: 'axis' },
    legend: { ...legendStyle(theme), top: 0, data: [text.notes, text.words] },
    grid: plotArea({ top: 44 }),
    xAxis: {
      type: 'category',
      data: data.map(({ week }) => week),
      axisLabel: axisLabelStyle(theme, { hideOverlap: true }),
      axisLine: axisLineStyle(theme),
      axisTick: { show: false },
    },
    yAxis: [
      { ...valueAxis, splitLine: splitLineStyle(theme) },
      { ...valueAxis, splitLine: { show: false } },
    ],
    series: [
      {
        name: text.notes,
        type: 'line',
        smooth: true,
        smoothMonotone: 'x', // a plain curve dips below zero between two weeks
        z: 3,
        symbolSize: 6,
        data: data.map(({ notesCount }) => notesCount),
        lineStyle: { width: 2 },
        color: theme.palette[0],
        label: {
          show: data.length <= MOST_LABELS,
          position: 'top',
          fontSize: 10,
          color: theme.textColor,
          // The line runs through the figure of a low week that a high one follows.
          textBorderColor: getCardColor(),
          textBorderWidth: 3,
        },
      },
      {
        name: text.words,
        type: 'bar',
        yAxisIndex: 1,
        barMaxWidth: 12,
        data: data.map(({ wordsCount }) => wordsCount),
        color: theme.palette[1],
        // Pale, because the figures of the line stand in front of the bars.
        itemStyle: { borderRadius: [3, 3, 0, 0], opacity: 0.4 },
      },
    ],
  };
}
