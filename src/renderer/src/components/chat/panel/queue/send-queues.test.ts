/*
 * Checks in which order queued messages go out and when they have to wait. The queues are built
 * with the functions under test, then emptied by a helper that repeats the steps of the real
 * sender: find the due message, remove it, look again. Pausing after a failure is left to the
 * cases, as the helper does not do it.
 */
import { expect, test } from 'vitest';

import type { ChatStatus } from '../../../../../../shared/types/chat';
import type { QueuedSend } from '../../input/QueuedSendPanel';
import { enqueue, findDue, itemsOf, pause, remove, sendNext, type SendQueues } from './send-queues';

const item = (text: string): QueuedSend => ({
  id: text,
  conversationId: 'a',
  text,
  toolNames: [],
  createdAt: 0,
});
const three = ['1', '2', '3'].map(item).reduce(enqueue, {} as SendQueues);
const textsOf = (queues: SendQueues) => itemsOf(queues, 'a').map(({ text }) => text);

/** The messages that are sent one after another when every answer ends with this status. */
function drain(queues: SendQueues, status: ChatStatus): string[] {
  // Ends because every round removes the message it found; a queue that is blocked ends it at
  // once.
  const due = findDue(queues, 'a', { status, hasPendingRun: false });
  return due ? [due.text, ...drain(remove(queues, 'a', due.id), status)] : [];
}

test.each<[what: string, queues: SendQueues, sent: string[]]>([
  ['in their order', three, ['1', '2', '3']],
  ['the urgent one first', sendNext(three, item('2')), ['2', '1', '3']],
  [
    'the latest urgent one first, and none is lost',
    sendNext(sendNext(three, item('2')), item('3')),
    ['3', '2', '1'],
  ],
  ['none after a failure', pause(three, 'a'), []],
  ['only the urgent one after a failure', sendNext(pause(three, 'a'), item('2')), ['2']],
  ['all again, once the person writes on', enqueue(pause(three, 'a'), item('4')), ['1', '2', '3', '4']],
  [
    'none in the place of an urgent one that was removed',
    remove(sendNext(pause(three, 'a'), item('2')), 'a', '2'),
    [],
  ],
])('messages go out: %s', (_, queues, sent) => expect(drain(queues, 'ready')).toEqual(sent));

test('a message waits for the answer, and for the end of one that was stopped', () => {
  const urgent = sendNext(three, item('2'));
  for (const status of ['submitted', 'streaming'] as const) expect(drain(urgent, status)).toEqual([]);
  expect(findDue(urgent, 'a', { status: 'ready', hasPendingRun: true })).toBeUndefined();
  expect(findDue(three, 'b', { status: 'ready', hasPendingRun: false })).toBeUndefined();
  // Removing the urgent "2" also clears the urgent mark, so "1" has to wait after the error.
  expect(drain(urgent, 'error')).toEqual(['2']);
  // Draining worked on copies: the queue it started from still holds all three.
  expect(textsOf(urgent)).toEqual(['2', '1', '3']);
});
