import { SVGRenderer } from 'echarts/renderers';

import { init, register } from '../../../../lib/echarts';

register(SVGRenderer); // a thread has no canvas in a page

/** Says "ready" once, then "done" after each option that it has been through. */
addEventListener('message', ({ data }: MessageEvent<object>) => {
  try {
    const chart = init(null, null, { renderer: 'svg', ssr: true, width: 800, height: 300 });
    chart.setOption({ ...data, animation: false });
    chart.dispose();
  } catch {
    // What is wrong with an option the window finds out by itself; here only the time counts.
  }
  postMessage('done');
});
postMessage('ready');
