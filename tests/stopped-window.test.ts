import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { expect, test } from 'vitest';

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

test('a chart that would stop the window is not drawn', async () => {
  const chat = await openChatScreen();
  chat.page.setDefaultTimeout(30_000); // a trial may take ten seconds
  // As it is written it fails at once, but the window leaves out a legend without names.
  chat.model.reply(answer({ legend: { selector: [null] }, series: [endless] }));
  await chat.send('How much sun?');
  await chat.page.waitForSelector('.failure-box');
  await chat.sees('That is all.');
  chat.model.reply(answer(heavy));
  await chat.send('And rain?');
  await chat.sees('This chart is too complex to be drawn');
});

test('a conversation that stops the window at its start does not open by itself again', async () => {
  const chat = await openChatScreen();
  chat.writeNote('sun.svg', PICTURE);
  await chat.send('Hello');
  await chat.shows('Hello', /./);
  await chat.page.reload();
  await chat.shows('Hello', /./);
  await chat.app.restart();
  await chat.shows('Hello', /./);

  await wait(10_000);
  chat.model.reply(`Look: ![Sun](${join(chat.vault, 'sun.svg')})`);
  await chat.send('How much sun?');
  const isStopped = () =>
    Promise.race([chat.page.evaluate('false').catch(() => false), wait(1_000).then(() => true)]);
  await expect.poll(isStopped, { timeout: 20_000 }).toBe(true);
  await chat.app.restart();
  await expect.poll(isStopped, { timeout: 20_000 }).toBe(true);
  await chat.app.restart();
  await chat.page.waitForSelector('.empty-chat');
});
