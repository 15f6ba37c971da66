import { SVGRenderer } from 'echarts/renderers';

import { init, register } from '../../../../lib/echarts';

register(SVGRenderer); // a thread has no canvas in a page

addEventListener('message', ({ data }: MessageEvent<object>) => {
  try {
    const chart = init(null, null, { renderer: 'svg', ssr: true, width: 800, height: 300 });
    chart.setOption({ ...data, animation: false });
    chart.dispose();
  } catch {
    // What is wrong with an option the window finds out by itself; here only the time counts.
  }
  postMessage(true);
});
postMessage('ready');
