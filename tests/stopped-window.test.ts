import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

import { afterAll, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';

/** Takes the chart library hours. */
const endless = { type: 'gauge', splitNumber: 1e9, data: [{ value: 1, name: 'Sun' }] };
const answer = (chart: object) => `Look:\n\n\`\`\`echarts\n${JSON.stringify(chart)}\n\`\`\`\n\nThat is all.`;

/** As quick to compute as any other, but painting it takes the window half a minute. */
const heavy = {
  xAxis: {},
  yAxis: {},
  series: [
    {
      type: 'scatter',
      symbolSize: 3000,
      itemStyle: { shadowBlur: 300 },
      data: Array.from({ length: 8000 }, (_, at) => [at, at % 100]),
    },
  ],
};

/** Two kilobytes that repeat themselves 100 million times. */
const level = (depth: number) => `<g id="g${depth + 1}">${`<use href="#g${depth}"/>`.repeat(10)}</g>`;
const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><rect id="g0" width="9" height="9"/>${[0, 1, 2, 3, 4, 5, 6, 7].map(level).join('')}</svg>`;
const web = createServer(({ url }, response) => {
  const answerIt = () => response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(PICTURE);
  setTimeout(answerIt, url === '/late' ? 3_000 : 0); // after the chart around it is there
});
afterAll(() => void web.close());

test('a chart that would stop the window is not drawn, and a window that was stopped begins anew', async () => {
  const chat = await openChatScreen();
  // As it is written it fails at once, but the window leaves out a legend without names.
  chat.model.reply(answer({ legend: { selector: [null] }, series: [endless] }));
  await chat.send('How much sun?');
  await chat.page.waitForSelector('.failure-box');
  await chat.sees('That is all.');
  chat.model.reply(answer(heavy));
  await chat.send('And rain?');
  await chat.sees('This chart is too complex to be drawn');

  // Without a trial nothing keeps the chart out.
  await chat.page.evaluate('Worker = undefined');
  chat.model.reply(answer({ series: [endless] }));
  await chat.send('And today?');
  const isStopped = () =>
    Promise.race([chat.page.evaluate('false').catch(() => false), wait(1_000).then(() => true)]);
  const beginsAnew = async () => {
    await expect.poll(isStopped, { timeout: 20_000 }).toBe(true);
    await chat.app.restart();
    await chat.page.waitForSelector('.empty-chat');
  };
  await beginsAnew();

  await new Promise<void>((resolve) => web.listen(0, '127.0.0.1', resolve));
  const { port } = web.address() as AddressInfo;
  const suns = { type: 'pictorialBar', symbol: `image://http://127.0.0.1:${port}/late`, data: [5] };
  for (const text of [
    `They show this: ![Sun](http://127.0.0.1:${port}/sun)`,
    answer({ xAxis: {}, yAxis: { data: ['May'] }, series: [suns] }),
  ]) {
    chat.model.reply(text);
    await chat.send('What does that page say?');
    await beginsAnew();
  }
  const [conversation] = await chat.app.api('conversationList');

  // As if the layout of its text took for ever.
  await chat.page.evaluate(
    `new MutationObserver(() => { while (document.querySelector('.reading')); }).observe(document, { childList: true, subtree: true })`,
  );
  void chat.click(conversation!.title).catch(() => {});
  await beginsAnew();
});
