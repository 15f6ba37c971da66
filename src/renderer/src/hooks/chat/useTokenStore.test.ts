/*
 * Checks the fallback token estimate per kind of message part, and the rounded percentage with its
 * two warning levels.
 */
import { expect, test } from 'vitest';

import type { MessagePart } from '../../../../shared/types/messages';
import { estimateMessagesTokens, useTokenStore } from './useTokenStore';

test.each<[tokens: number, part: MessagePart]>([
  [3, { type: 'text', text: '笔记' }],
  [3, { type: 'tool_call', name: 'grep', args: '{"a":1}', callId: 'c', status: 'done' }], // joined by one line break
  [0, { type: 'image', path: '/a.png', mimeType: 'image/png' }],
])('a message of %i tokens: %j', (tokens, part) => {
  expect(estimateMessagesTokens([{ id: '1', role: 'user', parts: [part], createdAt: 0 }])).toBe(tokens);
});

// Both levels include their own boundary, 70 and 85. A total of 0 gives 0 percent instead of a
// division by zero.
test.each([
  [69_000, 100_000, 69, false, false],
  [70_000, 100_000, 70, true, false],
  [85_000, 100_000, 85, true, true],
  [5, 0, 0, false, false],
])('%i of %i tokens are %i percent', (used, total, percent, isWarning, isDanger) => {
  // This snapshot predates the update, yet its methods see the new figures because they read the
  // state through `get()`.
  const store = useTokenStore.getState();
  store.setTokenUsage(used, total);
  expect([store.percent(), store.isWarning(), store.isDanger()]).toEqual([percent, isWarning, isDanger]);
});
