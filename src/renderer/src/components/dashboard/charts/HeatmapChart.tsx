/*
 * Paints the current year as a calendar in which the shade of a day tells how many notes or words
 * belong to it. The component settles which of the two lists is shown, and a memoized builder
 * turns that list into the option. Shades come from three levels worked out from the same list,
 * plus a separate one for zero, so switching the mode also changes the legend.
 */
import { useMemo, useState } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { DayCount } from '../../../services/analytics/overview';
import { SegmentedControl } from '../../ui/SegmentedControl';
import { tooltipDefaults } from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';
import { type HeatLevel, heatLevels } from './heat-levels';
import { tooltipOf } from './tooltip';

/**
 * Each mode is also a key of the chart texts: `notes` labels the button, and `notesAre` words the
 * tooltip.
 */
const MODES = ['notes', 'words'] as const;
type Mode = (typeof MODES)[number];

interface HeatmapChartProps {
  data: DayCount[];
  /** With them a person can switch between notes and words. */
  wordsData?: DayCount[];
}

/**
 * The default is a new array at each render. That does not disturb the memo below, because without
 * words `days` is `data`.
 */
export function HeatmapChart({ data, wordsData = [] }: HeatmapChartProps) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const [chosen, setMode] = useState<Mode>('notes');
  const hasWords = wordsData.length > 0;
  // The choice of the person is kept apart from what is shown. If the word counts go away, notes
  // are shown and the switch disappears; if they return, the earlier choice holds again.
  const mode = hasWords ? chosen : 'notes';
  const days = mode === 'words' ? wordsData : data;
  const option = useMemo(() => buildOption(days, mode, theme, text), [days, mode, theme, text]);
  const actions = hasWords && (
    <SegmentedControl
      aria-label={text.activityHeatmap}
      value={mode}
      options={MODES.map((value) => ({ value, label: text[value] }))}
      onChange={setMode}
    />
  );
  return <ChartCard title={text.activityHeatmap} actions={actions} option={option} height={170} />;
}

function buildOption(days: DayCount[], mode: Mode, theme: ChartTheme, text: ChartText): object {
  // By the local clock. It sets the range of the calendar and picks the days by the start of their
  // date, such as `2026-`, so dates must begin with the year.
  const year = new Date().getFullYear();
  const { low, middle, high } = heatLevels(days);
  // Turns a level into a piece of the colour scale, with both ends included. The `text` taken from
  // the level hides the chart texts inside this function.
  const level = ({ from, to, text }: HeatLevel, color: string) => ({
    min: from,
    max: to,
    label: text,
    color,
  });
  // A level whose `from` is greater than its `to` holds no number. It is still built here and
  // filtered out where the pieces are listed.
  const levels = [
    level(low, theme.heatmapLow),
    level(middle, theme.heatmapMid),
    level(high, theme.heatmapHigh),
  ];
  return {
    tooltip: {
      ...tooltipDefaults(theme),
      // The value is the same pair of date and count that the series was given.
      formatter: ({ value: [date, count] }: { value: DayCount }) =>
        tooltipOf(date, text[`${mode}Are`](count.toLocaleString(text.locale))),
    },
    visualMap: {
      type: 'piecewise',
      orient: 'horizontal',
      left: 20,
      bottom: 0,
      itemWidth: 10,
      itemHeight: 10,
      itemSymbol: 'roundRect',
      selectedMode: false,
      hoverLink: false,
      textStyle: { fontSize: 9, color: theme.subtextColor },
      pieces: [
        { value: 0, label: '0', color: theme.heatmapEmpty },
        ...levels.filter(({ min, max }) => min <= max), // without those that no day reaches
      ],
    },
    calendar: {
      range: [`${year}-01-01`, `${year}-12-31`],
      top: 20,
      left: 24,
      right: 4,
      cellSize: ['auto', 13],
      itemStyle: { color: theme.heatmapEmpty, borderWidth: 0.5, borderColor: theme.borderColor },
      splitLine: { lineStyle: { width: 0.5, color: theme.borderColor } },
      yearLabel: { show: false },
      monthLabel: { fontSize: 10, color: theme.subtextColor },
      dayLabel: {
        firstDay: 0,
        fontSize: 9,
        color: theme.subtextColor,
      },
    },
    series: [
      {
        type: 'heatmap',
        coordinateSystem: 'calendar',
        data: days.filter(([date]) => date.startsWith(`${year}-`)),
        itemStyle: { borderRadius: 2 },
      },
    ],
  };
}
