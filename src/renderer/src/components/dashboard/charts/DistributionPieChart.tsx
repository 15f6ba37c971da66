/*
 * Shows named counts as a ring, with a paged legend above it and the name of the slice under the
 * pointer in the hole. Names pass through the folder wording of the current language before they
 * reach the chart, so legend, tooltip and centre label agree.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { NamedCount } from '../../../services/analytics/overview';
import { cutText, getCardColor, pagedLegend, tooltipDefaults } from './chart-styles';
import { CHART_TEXT, type ChartText, nameFolder } from './chart-texts';
import { ChartCard } from './ChartCard';

/** All gaps together, or they would swallow the small slices of many folders. */
const GAPS_DEGREES = 24;

export function DistributionPieChart({ data }: { data: NamedCount[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return <ChartCard title={text.distribution} option={option} height={260} />;
}

/**
 * A single slice gets no gap, which would only cut the ring open. Up to 8 slices have 3 degrees
 * between them; beyond that they share the 24, so 12 slices get 2 degrees each.
 */
function buildOption(data: NamedCount[], theme: ChartTheme, text: ChartText): object {
  return {
    color: theme.palette,
    tooltip: { ...tooltipDefaults(theme), trigger: 'item' },
    ...pagedLegend(theme, 4),
    series: [
      {
        type: 'pie',
        radius: ['35%', '65%'],
        center: ['50%', '54%'], // below the legend
        padAngle: data.length > 1 ? Math.min(3, GAPS_DEGREES / data.length) : 0,
        data: data.map(({ name, value }) => ({ name: nameFolder(name, text), value })),
        itemStyle: { borderRadius: 4, borderColor: getCardColor(), borderWidth: 2 },
        label: { show: false, position: 'center' },
        labelLine: { show: false },
        emphasis: {
          label: {
            show: true,
            fontSize: 16,
            fontWeight: 'bold',
            color: theme.textColor,
            width: 70, // up to three lines fit into the ring
            overflow: 'break',
            lineHeight: 18,
            // Only the label in the hole is shortened, since a long name wrapped at 70 pixels
            // would run over the ring. The data keeps the full name for the tooltip.
            formatter: ({ name }: { name: string }) => cutText(name, 20),
          },
        },
      },
    ],
  };
}
