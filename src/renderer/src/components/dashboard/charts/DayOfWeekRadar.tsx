import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { WeekdayCount } from '../../../services/analytics/overview';
import { axisLineStyle, splitLineStyle, tooltipDefaults, verticalGradient } from './chart-styles';
import type { ChartTheme } from './chart-theme';
import { ChartCard } from './ChartCard';

/** By the number of the weekday. */
export const DAY_LABELS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

export function DayOfWeekRadar({ data }: { data: WeekdayCount[] }) {
  const theme = useChartTheme();
  const option = useMemo(() => buildOption(data, theme), [data, theme]);
  return <ChartCard title="Day-of-Week Pattern" option={option} height={260} />;
}

function buildOption(data: WeekdayCount[], theme: ChartTheme): object {
  const counts = DAY_LABELS.map((_, weekday) => data.find(({ dow }) => dow === weekday)?.count ?? 0);
  const max = Math.max(1, ...counts);
  return {
    tooltip: { ...tooltipDefaults(theme), trigger: 'item' },
    radar: {
      shape: 'polygon',
      clockwise: true,
      radius: '65%',
      indicator: DAY_LABELS.map((name) => ({ name, max })),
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
            name: 'Notes Created',
            value: counts,
            lineStyle: { width: 2 },
            areaStyle: { color: verticalGradient(theme.gradientStartRgba, theme.gradientEndRgba) },
          },
        ],
      },
    ],
  };
}
