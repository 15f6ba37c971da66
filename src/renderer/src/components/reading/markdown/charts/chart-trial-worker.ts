import { setPlatformAPI } from 'echarts/core';

import { messageOf } from '../../../../../../shared/values';
import { init } from '../../../../lib/echarts';
import { CHART_HEIGHT } from './arrange-chart';
import type { ChartTrial } from './try-chart';

// A worker has no elements: stand-ins for the canvases of patterns, and for pictures, which are as large as they like.
setPlatformAPI({
  createCanvas: () => new OffscreenCanvas(1, 1) as unknown as HTMLCanvasElement,
  loadImage: () => new OffscreenCanvas(1, 1) as unknown as HTMLImageElement,
});

addEventListener(
  'message',
  ({ data }: MessageEvent<ChartTrial>) => void findFailure(data).then((failure) => postMessage(failure)),
);
postMessage('ready');

/** Draws and paints a chart as the window does, and answers what is wrong with it, or an empty text. */
async function findFailure({ option, style, locale, width, pixelRatio }: ChartTrial): Promise<string> {
  try {
    const canvas = new OffscreenCanvas(1, 1);
    const context = canvas.getContext('2d', { willReadFrequently: true })!; // painted here, not on the graphics card
    const chart = init(
      canvas as unknown as HTMLElement,
      { ...style, animation: false },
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
