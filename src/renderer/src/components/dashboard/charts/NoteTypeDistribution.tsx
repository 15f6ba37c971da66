/*
 * Shows kinds of files as a ring on the left with a vertical legend on the right. The component
 * memoizes the option, and the builder takes the first entries of the data, translates the one for
 * files without an extension and leaves the percentages to the chart. Names stay whole in the data
 * and are shortened only where space is tight.
 */
import { useMemo } from 'react';

import { useChartTheme } from '../../../hooks/useChartTheme';
import type { ChartTheme } from '../../../lib/chart-theme';
import { useText } from '../../../lib/language';
import type { NamedCount } from '../../../services/analytics/overview';
import { cutText, getCardColor, legendStyle, tooltipDefaults } from './chart-styles';
import { CHART_TEXT, type ChartText } from './chart-texts';
import { ChartCard } from './ChartCard';
import { tooltipOf } from './tooltip';

/**
 * The first ten entries are drawn as they come, without sorting, so the order of the data decides
 * which are kept. Of 12 entries the last two are left out, and the percentages then refer to the
 * ten that are drawn.
 */
const MOST_SLICES = 10;

export function NoteTypeDistribution({ data }: { data: NamedCount[] }) {
  const theme = useChartTheme();
  const text = useText(CHART_TEXT);
  const option = useMemo(() => buildOption(data, theme, text), [data, theme, text]);
  return <ChartCard title={text.fileTypes} option={option} height={260} />;
}

/**
 * The English wording for files without an extension serves as a key as well: an entry with
 * exactly that name gets the wording of the current language. A change to the English text must
 * therefore match the name in the data.
 */
function buildOption(data: NamedCount[], theme: ChartTheme, text: ChartText): object {
  return {
    color: theme.palette,
    tooltip: {
      ...tooltipDefaults(theme),
      trigger: 'item',
      formatter: ({ name, value, percent }: { name: string; value: number; percent: number }) =>
        tooltipOf(`${name}: ${value.toLocaleString(text.locale)} (${percent}%)`),
    },
    legend: {
      ...legendStyle(theme),
      orient: 'vertical',
      right: 10,
      top: 'middle',
      itemWidth: 9,
      itemGap: 9,
      // Changes only what the legend paints. The tooltip still gives the full name.
      formatter: (name: string) => cutText(name, 9),
    },
    series: [
      {
        type: 'pie',
        showEmptyCircle: false, // counting all files takes longer than the other figures
        radius: ['40%', '70%'],
        center: ['35%', '50%'],
        data: data.slice(0, MOST_SLICES).map(({ name, value }) => ({
          name: name === CHART_TEXT.en.noExtension ? text.noExtension : name,
          value,
        })),
        itemStyle: { borderRadius: 4, borderColor: getCardColor(), borderWidth: 2 },
        label: { show: false, position: 'center' },
        emphasis: {
          label: {
            show: true,
            fontSize: 12,
            fontWeight: 'bold',
            color: theme.textColor,
            formatter: ({ name }: { name: string }) => cutText(name, 10),
          },
        },
      },
    ],
  };
}
