/*
 * Draws how many notes were created on each weekday as a radar with seven spokes. The component
 * collects theme, chart texts and day names, and a memoized builder joins them with the counts.
 * The day names set both the number and the order of the spokes, so the counts are arranged to
 * match them.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { WeekdayCount } from '../../../services/analytics/overview';
import { axisLineStyle, splitLineStyle, tooltipDefaults, verticalGradient } from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';

/** By the number of the weekday. */
export const DAY_LABELS = {
  en: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  zh: ['周日', '周一', '周二', '周三', '周四', '周五', '周六'],
};

export function DayOfWeekRadar({ data }: { data: WeekdayCount[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const days = useText(DAY_LABELS);
  // Memoized because the card wants the same object until something changes; a new one at each
  // render would have the chart drawn again.
  const option = useMemo(() => buildOption(data, theme, text, days), [data, theme, text, days]);
  return <ChartCard title={text.weekdayPattern} option={option} height={260} />;
}

function buildOption(data: WeekdayCount[], theme: ChartTheme, text: ChartText, days: string[]): object {
  // The position of a name is its weekday number, 0 for Sunday. A day that is absent from the data
  // gets 0, so there is one value for each spoke, whatever the order of the data.
  const counts = days.map((_, weekday) => data.find(({ dow }) => dow === weekday)?.count ?? 0);
  // One maximum for all spokes, or their lengths could not be compared. If the busiest day has 5
  // notes, 5 is the outer edge. The 1 keeps the scale from collapsing to nothing when all counts
  // are 0.
  const max = Math.max(1, ...counts);
  return {
    tooltip: { ...tooltipDefaults(theme), trigger: 'item' },
    radar: {
      shape: 'polygon',
      clockwise: true,
      radius: '65%',
      indicator: days.map((name) => ({ name, max })),
      axisName: { color: theme.subtextColor, fontSize: 10 },
      splitLine: splitLineStyle(theme),
      axisLine: axisLineStyle(theme),
      splitArea: {
        areaStyle: {
          color: theme.isDark
            ? ['rgba(148,163,184,0.04)', 'rgba(148,163,184,0.1)']
            : ['rgba(203,213,225,0.12)', 'rgba(203,213,225,0.28)'],
        },
      },
    },
    series: [
      {
        type: 'radar',
        color: theme.palette[0],
        data: [
          {
            name: text.notesCreated,
            value: counts,
            lineStyle: { width: 2 },
            areaStyle: { color: verticalGradient(theme.gradientStartRgba, theme.gradientEndRgba) },
          },
        ],
      },
    ],
  };
}
