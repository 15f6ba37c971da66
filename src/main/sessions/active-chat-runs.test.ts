/*
 * Checks how the runs of conversations are queued, aborted and finished. Two tests drive an
 * ActiveChatRuns of their own by hand. The other two go through runInSession and so share the
 * exported activeChatRuns, where the runs of one test must have finished before the next uses the
 * same conversation.
 */
import { expect, test } from 'vitest';

import type { ChatMessage } from '../../shared/types/messages';
import { activeChatRuns, ActiveChatRuns, runInSession } from './active-chat-runs';

const agent = () => {
  const calls: string[] = [];
  return { calls, abort: () => void calls.push('abort') };
};
const message: ChatMessage = { id: 'live', role: 'assistant', parts: [], createdAt: 1 };

test('each conversation has its own agent and live answer', () => {
  const runs = new ActiveChatRuns();
  const [one, two] = [agent(), agent()];
  const run = runs.start('one', one);
  runs.start('two', two);
  runs.updateLiveMessage('one', message);
  // There is no run for this conversation, so the message is dropped and does not start one.
  runs.updateLiveMessage('nobody', message);

  expect([runs.getLiveMessage('one'), runs.getLiveMessage('two'), runs.getLiveMessage('nobody')]).toEqual([
    message,
    null,
    null,
  ]);
  expect([runs.abort('one'), runs.abort('nobody')]).toEqual([true, false]);
  expect([one.calls, two.calls]).toEqual([['abort'], []]);

  runs.finish(run);
  expect([runs.getLiveMessage('one'), runs.abort('one'), runs.isActive('two')]).toEqual([null, false, true]);
});

test('requests to one conversation are queued, and an abort reaches the queued ones too', async () => {
  const events: string[] = [];
  const work = (name: string) =>
    runInSession('talk', async (run) => {
      events.push(`${name} begins${run.signal.aborted ? ' stopped' : ''}`);
      await Promise.resolve();
      events.push(`${name} ends`);
      if (name === 'first') throw new Error('no answer');
    });

  const first = work('first');
  const second = work('second');
  const elsewhere = runInSession('another', async () => events.push('elsewhere'));
  // The calls above have queued their runs, but no work has begun, because turnOf is awaited even
  // for the first in the queue. So the first run also finds its signal aborted when it begins.
  activeChatRuns.abort('talk');
  const third = work('third'); // requested after the abort, so not affected

  await expect(first).rejects.toThrow('no answer');
  await Promise.all([second, third, elsewhere]);
  // The other conversation has its own queue, so its place among these events does not matter.
  expect(events.filter((event) => event !== 'elsewhere')).toEqual([
    'first begins stopped',
    'first ends',
    'second begins stopped',
    'second ends',
    'third begins',
    'third ends',
  ]);
  expect(activeChatRuns.isActive('talk')).toBe(false);
});

test('a person who stops the answer spares a question from a chat app that waits, and nothing that is at work', async () => {
  const work = (isUnattended: boolean) =>
    runInSession('talk', async ({ signal }) => Promise.resolve(signal.aborted), { isUnattended });
  // A function, because each round needs new runs: an aborted signal stays aborted.
  const runs = () => [work(true), work(true), work(false)];
  const stopped = runs();
  activeChatRuns.stop('talk');
  // The first is unattended but already at work, the second is unattended and waits, the third
  // waits but is not unattended. Only the second is spared.
  expect(await Promise.all(stopped)).toEqual([true, false, true]);
  const deleted = runs();
  activeChatRuns.abort('talk');
  expect(await Promise.all(deleted)).toEqual([true, true, true]);
});

test('an agent that starts after the abort is aborted at once, and finishing a run does not affect the next', () => {
  const runs = new ActiveChatRuns();
  const stopped = runs.enqueue('talk');
  runs.abort('talk');
  const late = agent();
  runs.start('talk', late);
  // The abort came when the run had no agent, so this one call comes from start, which finds the
  // signal aborted.
  expect(late.calls).toEqual(['abort']);

  const next = runs.enqueue('talk');
  runs.finish(stopped);
  // By now `next` is the first in the queue, and a repeated finish must not remove it.
  runs.finish(stopped);
  expect(runs.isActive('talk')).toBe(true);
  expect(next.signal.aborted).toBe(false);
});
