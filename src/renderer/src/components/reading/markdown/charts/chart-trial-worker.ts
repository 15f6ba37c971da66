import { SVGRenderer } from 'echarts/renderers';

import { messageOf } from '../../../../../../shared/values';
import { withChartDefaults } from '../../../../lib/chart-theme';
import { init, register } from '../../../../lib/echarts';
import { arrangeChart } from './arrange-chart';
import { CHART_HEIGHT } from './chart-parts';
import { dressChart } from './dress-chart';
import type { ChartTrial } from './try-chart';

register(SVGRenderer); // a worker has no DOM canvas

/** In a wide window more of an option may come into play, such as the legend of a pie. */
const WIDE = 1000;

addEventListener('message', ({ data }: MessageEvent<ChartTrial>) => postMessage(findFailure(data)));
postMessage('ready');

/** Draws a chart as the window does, and answers what is wrong with it, or an empty text. */
function findFailure({ option, width, language, theme }: ChartTrial): string {
  try {
    const dressed = dressChart(option, language, theme);
    const locale = language.toUpperCase();
    for (const drawn of [width, WIDE]) {
      const size = { width: drawn, height: CHART_HEIGHT };
      const chart = init(null, theme.isDark ? 'dark' : null, { renderer: 'svg', ssr: true, locale, ...size });
      chart.setOption({ ...withChartDefaults(arrangeChart(dressed, drawn), theme), animation: false });
      chart.dispose();
    }
    return '';
  } catch (error) {
    return messageOf(error) || 'Error';
  }
}
