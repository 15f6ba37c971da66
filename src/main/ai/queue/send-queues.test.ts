/*
 * Checks the queue functions as pure steps from one state to the next, without files or runs.
 * Small helpers build a queue of three messages, and each case changes it and compares the order
 * in which the messages would go out.
 */
import { expect, test } from 'vitest';

import type { QueuedSend, QueueModel } from '../../../shared/internal-channels';
import { enqueue, findDue, pause, remove, sendNext, type SendQueues } from './send-queues';

/**
 * The id is the text, so a case can name a message by its text alone.
 */
const item = (text: string): QueuedSend => ({
  id: text,
  conversationId: 'a',
  text,
  toolNames: [],
  createdAt: 0,
});
const modelOf = (modelId: string): QueueModel => ({ config: { providerId: 'p', modelId }, choice: {} });
const add = (queues: SendQueues, text: string) => enqueue(queues, item(text), modelOf('first'));
const hurry = (queues: SendQueues, text: string) => sendNext(queues, item(text), modelOf('second'));
const three = ['1', '2', '3'].reduce(add, {});

/** The messages that are sent one after another when every answer succeeds. */
function drain(queues: SendQueues): string[] {
  // Ends because each removal shortens the queue, and an emptied one is deleted. Removing the
  // first item also clears the urgency.
  const due = findDue(queues, 'a');
  return due ? [due.text, ...drain(remove(queues, 'a', due.id))] : [];
}

// After a failure, making "2" urgent gives 2, 1, 3, still paused: "2" goes out, its removal ends
// the urgency, and "1" waits. Adding "4" instead builds the queue without the pause.
test.each<[what: string, queues: SendQueues, sent: string[]]>([
  ['in their order', three, ['1', '2', '3']],
  ['the urgent one first', hurry(three, '2'), ['2', '1', '3']],
  ['the latest urgent one first, and none is lost', hurry(hurry(three, '2'), '3'), ['3', '2', '1']],
  ['none after a failure', pause(three, 'a'), []],
  ['only the urgent one after a failure', hurry(pause(three, 'a'), '2'), ['2']],
  ['all again, once the person writes on', add(pause(three, 'a'), '4'), ['1', '2', '3', '4']],
  [
    'none in the place of an urgent one that was removed',
    remove(hurry(pause(three, 'a'), '2'), 'a', '2'),
    [],
  ],
  [
    'none twice, when it was sent just before it became urgent',
    hurry(remove(three, 'a', '1'), '1'),
    ['2', '3'],
  ],
])('messages go out: %s', (_, queues, sent) => expect(drain(queues)).toEqual(sent));

test('a model that the person selects after a failure answers what waits', () => {
  // The queue has one model for all its items, so "second" replaces "first" for the others too.
  expect(hurry(pause(three, 'a'), '1').a?.model).toEqual(modelOf('second'));
});
