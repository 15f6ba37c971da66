import { setTimeout as wait } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';

/** Takes the chart library hours. */
const endless = { type: 'gauge', splitNumber: 1e9, data: [{ value: 1, name: 'Sun' }] };
const answer = (chart: object) => `Look:\n\n\`\`\`echarts\n${JSON.stringify(chart)}\n\`\`\`\n\nThat is all.`;

test('a chart that would stop the window is not drawn, and a window that was stopped begins anew', async () => {
  const chat = await openChatScreen();
  // As it is written it fails at once, but the window leaves out a legend without names.
  chat.model.reply(answer({ legend: { selector: [null] }, series: [endless] }));
  await chat.send('How much sun?');
  await chat.page.waitForSelector('.failure-box');
  await chat.sees('That is all.');

  // Without a trial nothing keeps the chart out.
  await chat.page.evaluate('Worker = undefined');
  chat.model.reply(answer({ series: [endless] }));
  await chat.send('And today?');
  const isStopped = () =>
    Promise.race([chat.page.evaluate('false').catch(() => false), wait(1_000).then(() => true)]);
  await expect.poll(isStopped, { timeout: 20_000 }).toBe(true);
  await chat.app.restart();
  await chat.page.waitForSelector('.empty-chat');
  expect(await chat.app.api('conversationList')).toHaveLength(1);
});
