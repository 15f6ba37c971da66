import { SVGRenderer } from 'echarts/renderers';

import { FAILURES } from '../../../../../../shared/failures';
import { messageOf } from '../../../../../../shared/values';
import { withChartDefaults } from '../../../../lib/chart-theme';
import { type ECharts, init, register } from '../../../../lib/echarts';
import { arrangeChart } from './arrange-chart';
import { CHART_HEIGHT } from './chart-parts';
import { dressChart } from './dress-chart';
import type { ChartTrial } from './try-chart';

register(SVGRenderer); // a worker has no DOM canvas

/** In a wide window more of an option may come into play, such as the legend of a pie. */
const WIDE = 1000;
/** How many times a chart may fill all its room; the window needs a second or two for it. */
const MOST_LAYERS = 1000;
/** Painting a shadow takes so much longer. */
const SHADOW_FACTOR = 10;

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
      if (countLayers(chart) > MOST_LAYERS) return FAILURES.chartTooComplex.text;
      chart.dispose();
    }
    return '';
  } catch (error) {
    return messageOf(error) || 'Error';
  }
}

/** The filled areas of a chart as a multiple of its size: thousands of huge symbols are quick to compute and slow to paint. */
function countLayers(chart: ECharts): number {
  const [width, height] = [chart.getWidth(), chart.getHeight()];
  const layers = chart
    .getZr()
    .storage.getDisplayList(true)
    .map((element) => {
      const { fill, shadowBlur } = element.style;
      if (!shadowBlur && (!fill || fill === 'none')) return 0;
      const area = element.getPaintRect();
      const share = (Math.min(area.width, width) * Math.min(area.height, height)) / (width * height);
      return shadowBlur ? share * SHADOW_FACTOR : share;
    });
  return layers.reduce((sum, layer) => sum + layer, 0);
}
