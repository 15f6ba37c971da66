/*
 * Draws created notes as points over the last 13 weeks, with the date across, the words upwards
 * and one colour per folder. The component gathers theme and texts, and a memoized builder turns
 * them and the notes into a chart option, rebuilt only when one of the three changes. The builder
 * groups the notes by folder, makes one scatter series of each group and places the axis labels on
 * week starts counted back from today.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { CreatedNote } from '../../../services/analytics/writing';
import {
  axisLabelStyle,
  axisLineStyle,
  axisNameStyle,
  getCardColor,
  pagedLegend,
  plotArea,
  splitLineStyle,
  tooltipDefaults,
} from './chart-styles';
import { CHART_TEXT, type ChartText, nameFolder } from './chart-texts';
import { ChartCard } from './ChartCard';
import { tooltipOf } from './tooltip';

/** By the calendar, because a day has 23 or 25 hours when the clocks change. */
function midnight(daysFromNow: number): number {
  const now = new Date();
  // The constructor carries day numbers below 1 into earlier months: April 20 less 91 days is day
  // -71 of April, which is January 19.
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + daysFromNow).getTime();
}

export function CreationTimeline({ data }: { data: CreatedNote[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return <ChartCard title={text.creationTimeline} option={option} height={260} />;
}

/**
 * Pixels across the biggest point. The margin of the axis labels follows from it, so both change
 * together.
 */
const LARGEST = 30;

/**
 * The order matters: the chart takes the first two as x and y, and the name only travels along for
 * the tooltip.
 */
type Point = [date: string, words: number, name: string];

function buildOption(data: CreatedNote[], theme: ChartTheme, text: ChartText): object {
  const folders = new Map<string, Point[]>();
  for (const { date, name, words, folder } of data) {
    // A map keeps the order in which folders first appear, and their colours follow that order,
    // starting over when the palette runs out.
    if (!folders.has(folder)) folders.set(folder, []);
    folders.get(folder)?.push([date, words, name]);
  }
  const series = [...folders].map(([folder, points], place) => ({
    type: 'scatter',
    name: nameFolder(folder, text),
    data: points,
    // The square root makes the area, not the width, grow with the words: 400 words give 16
    // pixels. Up to 56 words stay at 6, so that short notes remain visible, and from 1407 on the
    // limit of 30 holds.
    symbolSize: ([, words]: Point) => Math.min(LARGEST, Math.max(6, Math.sqrt(words) * 0.8)),
    color: theme.palette[place % theme.palette.length],
    itemStyle: { opacity: 0.7 },
    emphasis: { itemStyle: { opacity: 1, borderColor: getCardColor(), borderWidth: 2 } },
  }));
  // Week 0 lies 91 days back and week 13 is today, so the labels fall on today's weekday. The same
  // list sets both ends of the axis and its labels.
  const weekStarts = Array.from({ length: 14 }, (_, week) => midnight((week - 13) * 7));
  return {
    tooltip: {
      ...tooltipDefaults(theme),
      formatter: ({ value: [date, words, name], seriesName }: { value: Point; seriesName: string }) =>
        tooltipOf(
          { strong: name },
          text.dateIs(date),
          text.wordsAre(words.toLocaleString(text.locale)),
          text.folderIs(seriesName),
        ),
    },
    ...pagedLegend(theme, 0),
    grid: plotArea({ top: 28, right: 16 }),
    xAxis: {
      type: 'time',
      min: weekStarts[0],
      max: weekStarts.at(-1),
      axisLabel: axisLabelStyle(theme, {
        fontSize: 9,
        hideOverlap: true,
        margin: LARGEST / 2 + 3, // below the points of short notes, half of which hang over the axis
        customValues: weekStarts,
        formatter: (time: number) =>
          new Date(time).toLocaleDateString(text.locale, { month: 'short', day: 'numeric' }),
      }),
      axisLine: axisLineStyle(theme),
      splitLine: { show: false },
    },
    yAxis: {
      type: 'value',
      name: text.words,
      ...axisNameStyle(theme),
      axisLabel: axisLabelStyle(theme),
      splitLine: splitLineStyle(theme),
    },
    series: series.length > 0 ? series : [{ type: 'scatter', data: [] }], // a chart needs a series
  };
}
