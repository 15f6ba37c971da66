import { messageOf } from '../../../../../../shared/values';
import { init, setPlatformAPI } from '../../../../lib/echarts';
import { CHART_HEIGHT } from './chart-parts';
import type { ChartTrial } from './try-chart';

// A worker has no elements: these stand in for the chart's own, for the canvases of patterns, and for pictures, which are
// not tried here.
const makeCanvas = () =>
  Object.assign(new OffscreenCanvas(1, 1), { setAttribute() {} }) as unknown as HTMLCanvasElement;
setPlatformAPI({
  createCanvas: makeCanvas,
  loadImage: () => makeCanvas() as unknown as HTMLImageElement,
});

addEventListener(
  'message',
  ({ data }: MessageEvent<ChartTrial>) => void findFailure(data).then((failure) => postMessage(failure)),
);
postMessage('ready');

/** Draws and paints a chart as the window does, and answers what is wrong with it, or an empty text. */
async function findFailure({ option, style, locale, width, pixelRatio }: ChartTrial): Promise<string> {
  try {
    const canvas = makeCanvas();
    const context = canvas.getContext('2d', { willReadFrequently: true })!; // painted here, not on the graphics card
    const chart = init(
      canvas,
      { ...style, animation: false, progressive: 0 },
      {
        locale,
        width,
        height: CHART_HEIGHT,
        devicePixelRatio: pixelRatio,
      },
    );
    const painted = new Promise<void>((resolve) => chart.on('finished', () => resolve()));
    chart.setOption({ ...option });
    await painted;
    context.getImageData(0, 0, 1, 1); // or the canvas would only be painted when it is shown
    chart.dispose();
    return '';
  } catch (error) {
    return messageOf(error) || 'Error';
  }
}
