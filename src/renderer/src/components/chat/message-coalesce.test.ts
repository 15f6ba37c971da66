/*
 * Checks that consecutive assistant messages become one reply while the person's messages stay
 * apart. The table compares only the ids of each reply; the last test looks at the merged message
 * and at whether it is reused.
 */
import { expect, test } from 'vitest';

import type { ChatMessage } from '../../../../shared/types/messages';
import { coalesceAssistantReplies } from './message-coalesce';

/** "a1" is the agent's, "u1" the person's. */
const makeMessage = (id: string, ...texts: string[]): ChatMessage => ({
  id,
  role: id.startsWith('a') ? 'assistant' : 'user',
  parts: texts.map((text) => ({ type: 'text', text })),
  createdAt: Number(id.slice(1)),
});

test.each([
  [[], []],
  [['a1'], [['a1']]],
  [
    ['a1', 'u1', 'a2'],
    [['a1'], ['u1'], ['a2']],
  ],
  [
    ['u1', 'a1', 'a2', 'a3', 'u2', 'u3', 'a4'],
    [['u1'], ['a1', 'a2', 'a3'], ['u2'], ['u3'], ['a4']],
  ],
])('reads %j as %j', (ids, replies) => {
  const messages = ids.map((id) => makeMessage(id));
  expect(coalesceAssistantReplies(messages).map(({ sourceIds }) => sourceIds)).toEqual(replies);
});

test('A merged reply is its last message with the parts of all, and stays the same until one changes', () => {
  const turns = [makeMessage('a1', 'Let me see.', 'Hm.'), makeMessage('a2', 'Here it is.')];
  const [reply] = coalesceAssistantReplies(turns);
  expect(reply?.message).toEqual(makeMessage('a2', 'Let me see.', 'Hm.', 'Here it is.'));

  // The array is new but its messages are the same objects, which is what the cache compares.
  // Hence toBe, not toEqual.
  expect(coalesceAssistantReplies([...turns])[0]?.message).toBe(reply?.message);
  const [first, second] = turns;
  // The last message is unchanged, so the cache still finds an entry, but the new first one no
  // longer matches it. With no parts from the first, the merged reply equals the second.
  const changed = coalesceAssistantReplies([{ ...first!, parts: [] }, second!]);
  expect(changed[0]?.message).toEqual(second);
});
