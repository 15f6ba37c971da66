import { SVGRenderer } from 'echarts/renderers';

import { init, register } from '../../../../lib/echarts';

register(SVGRenderer); // a worker has no DOM canvas

addEventListener('message', ({ data }: MessageEvent<object>) => {
  try {
    const chart = init(null, null, { renderer: 'svg', ssr: true, width: 800, height: 300 });
    chart.setOption({ ...data, animation: false });
    chart.dispose();
  } catch {
    // The window reports errors in the option itself; this test only measures the time.
  }
  postMessage(true);
});
postMessage('ready');
