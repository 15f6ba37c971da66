/*
 * Checks when a snapshot replaces the shown message and when it starts a new turn beside it. Both
 * messages have the same id, so only their parts decide.
 */
import { expect, test } from 'vitest';

import type { MessagePart } from '../../../../shared/types/messages';
import { mergeSnapshotMessage } from './conversation-snapshot';

const text = (words: string): MessagePart => ({ type: 'text', text: words });
const reasoning = (words: string): MessagePart => ({ type: 'reasoning', text: words });
const answer = (parts: MessagePart[]) => ({ id: 'a', role: 'assistant' as const, parts, createdAt: 0 });

// "Hm.\n</thi" begins with "Hm." and the snapshot has more parts than are shown, so it is the same
// turn. "Hi" does not begin with "Hm", so the last row is a new one.
test.each<[what: string, shown: MessagePart[], now: MessagePart[], messages: number]>([
  ['text that grows', [text('Hel')], [text('Hello')], 1],
  ['text that turns out to be reasoning', [text('Hm.\n</thi')], [reasoning('Hm.'), text('Hi')], 1],
  ['reasoning that turns out to be the answer', [reasoning('Hello')], [text('Hello')], 1],
  ['the next turn with other text', [text('I look.')], [text('I')], 2],
  ['the next turn with reasoning', [text('I look.')], [reasoning('I')], 2],
  ['the next turn with the same text behind reasoning', [text('Hi')], [reasoning('Hm'), text('Hi')], 2],
])('%s', (_, shown, now, messages) => {
  const merged = mergeSnapshotMessage([answer(shown)], answer(now));
  expect([merged.length, merged.at(-1)?.parts]).toEqual([messages, now]);
});
