/*
 * Ends the program or reloads its window in the middle of a turn, and compares what is stored
 * afterwards with what had already happened. Each test starts its own app, because it disturbs it.
 * A turn is started without being awaited, the played model holds it at a known point, and then
 * comes the kill, restart or reload. The conversation is read again after that, and mostly
 * continued.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { startChatting, startConversation } from './support/conversation';

test('a program killed in the middle of its work has kept every finished turn, and goes on', async () => {
  const { model, app } = await startChatting();
  const talk = await startConversation(app);
  let steps = 0; // the same call again and again would be stopped
  const nextCall = () => ({ name: 'glob', args: { pattern: `step-${++steps}` } });
  // Each answer asks for another tool, so the turn does not end by itself and the kill finds it at
  // work.
  model.replyTo(/Walk \d$/, () => ({ text: 'One more step.', toolCalls: [nextCall()], delayMs: 1 }));

  for (let round = 1; round <= 3; round++) {
    const before = [...(await talk.read()), `user: Walk ${round}`];
    const asked = model.requests.length;
    // The handler is attached at once, since the promise rejects while the test is still waiting
    // for the kill.
    const walk = talk.say(`Walk ${round}`).catch(() => 'killed');
    await expect.poll(() => model.requests.length).toBeGreaterThan(asked);
    // Waiting 60, 120 and 180 ms lets the kill hit different moments of the work.
    await wait(60 * round);
    await app.kill();
    expect(await walk).toBe('killed');
    // A new request proves that the turn before it was finished, but the last request may still be
    // open. With five new requests, four turns must have been kept.
    const finishedTurns = model.requests.length - asked - 1;
    await app.restart();

    const kept = await talk.read();
    expect(kept.slice(0, before.length)).toEqual(before);
    const turns = kept.slice(before.length);
    expect(turns.length).toBeGreaterThanOrEqual(finishedTurns);
    const interrupted = turns.filter((turn) => turn !== 'assistant: One more step. | glob done');
    // At most the last turn may be incomplete, and then it is marked as an error. The list is
    // empty when the kill fell between two turns, which passes too.
    expect(interrupted.every((turn) => turn === turns.at(-1) && turn.endsWith(' error'))).toBe(true);

    model.reply('Here I am.');
    expect(await talk.say('Are you there?')).toBeUndefined();
  }
});

test('a program that is quit in the middle of an answer keeps what there is of it', async () => {
  const { model, app } = await startChatting();
  const talk = await startConversation(app);
  model.reply({ text: 'Once upon', ending: 'silence' });
  const story = talk.say('Tell me a story.').catch(() => 'ended');
  // Both pieces must have arrived before the program ends, or the stored text could be shorter.
  // The silence keeps the answer open meanwhile.
  await expect.poll(async () => (await app.events('onAIStreamChunk')).length).toBe(2);
  // Without a kill before it, the restart quits the running program, which gives it the chance to
  // store the unfinished answer.
  await app.restart();
  expect(await story).toBe('ended');
  expect(await talk.read()).toEqual(['user: Tell me a story.', 'assistant: Once upon']);
});

test('a program killed while a tool waits has kept the answer so far, which a reloaded window shows once', async () => {
  const { model, app } = await startChatting();
  const talk = await startConversation(app);
  // The first tool finishes and the second waits for a person, so one message holds a result and
  // an open call at the moment of the kill.
  const toolCalls = [
    { name: 'write_file', args: { path: 'Plan.md', content: 'Dig' } },
    { name: 'ask_user', args: { type: 'confirm', title: 'Shall I go on?' } },
  ];
  model.reply({ text: 'Here is the plan.', toolCalls });
  const asked = talk.say('Plan the garden').catch(() => 'killed');
  const countCards = () => app.page.$$eval('.question-card', ({ length }) => length);
  await expect.poll(countCards).toBe(1);
  await app.page.reload();
  await expect.poll(countCards).toBe(1);
  // The question and the unfinished answer are stored while the tool is still waiting, which is
  // what the kill below relies on.
  expect(await talk.read()).toHaveLength(2);
  await app.kill();
  expect(await asked).toBe('killed');
  await app.restart();
  expect(await talk.read()).toEqual([
    'user: Plan the garden',
    'assistant: Here is the plan. | write_file done | ask_user error',
  ]);
  model.reply('Here I am.');
  await talk.say('Go on');
  // The model gets a result for both calls: the real one for the file, and a text that leaves the
  // outcome open for the interrupted one.
  const results = model.requests.at(-1)?.messages.filter(({ role }) => role === 'tool');
  expect(results?.map(({ text }) => text)).toEqual([
    expect.stringContaining('Plan.md'),
    'No result: the call was interrupted. What it had begun may have taken effect.',
  ]);
});

test.each(['a page that is loaded anew', 'a kill'])(
  'a question that waits for a summary of its conversation is there after %s',
  async (event) => {
    const chat = await openChatScreen({ autoCompactTokenThreshold: 10_000 });
    // The reported usage decides when a summary is due. 9000 is below the threshold of 10,000, and
    // the 12,000 characters of the second tale come on top of it with the next question.
    const tale = (prompt_tokens: number) => ({
      text: 'So it went on. '.repeat(800),
      usage: { prompt_tokens, completion_tokens: 0 },
    });
    chat.model.reply(tale(3000), tale(9000), 'The end.'); // with the next question it is too long
    let summarise = () => {};
    // The executor runs at once, so summarise is set before it is used. Until it is called, the
    // request for the summary stays open.
    const summary = new Promise<string>((resolve) => (summarise = () => resolve('They told tales.')));
    chat.model.replyTo(/^你是一个对话摘要专家/, () => summary);
    const told = ['Begin', /^So it/, 'Go on', /^So it/];
    await chat.send('Begin');
    await chat.shows(...told.slice(0, 2));
    await chat.send('Go on');
    await chat.shows(...told);
    await chat.send('How does it end?');
    await expect.poll(() => chat.model.requests.at(-1)?.system).toMatch(/^你是一个对话摘要专家/);

    if (event === 'a kill') {
      await chat.app.kill();
      await chat.app.restart();
      const [{ id } = { id: '' }] = await chat.app.api('conversationList');
      const stored = await chat.app.api('conversationGet', id);
      // Two questions, two tales and the waiting question make five.
      expect(stored?.messages).toHaveLength(5);
      expect(stored?.messages.at(-1)?.parts).toMatchObject([{ text: 'How does it end?' }]);
    } else {
      await chat.page.reload();
      // The summary is released only after the reloaded page shows the waiting question. The
      // program itself kept running, so it can still answer.
      await expect.poll(chat.read).toHaveLength(5);
      summarise();
      await chat.shows(...told, 'How does it end?', 'The end.');
    }
  },
);
