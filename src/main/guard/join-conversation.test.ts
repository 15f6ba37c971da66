/*
 * Compares a former conversation with what its file holds now, where `undefined` means that
 * nothing has to be put back.
 */
import { expect, test } from 'vitest';

import { joinConversation } from './join-conversation';

const line = (id: string, text = id) => `${JSON.stringify({ id, text })}\n`;
const BEFORE = line('1', 'Anna') + line('2');

test.each<[what: string, now: string, joined: string | undefined]>([
  ['has grown', BEFORE + line('3'), undefined],
  ['has its lines in another order', line('1', 'Anna') + line('3') + line('2'), undefined],
  ['was rewritten', line('1', 'Marianne') + line('2') + line('3'), BEFORE + line('3')],
  ['was put back to an earlier commit', line('1', 'Anna'), BEFORE],
  ['has broken lines', BEFORE.replaceAll('"', '_'), BEFORE],
  ['is empty', '', BEFORE],
])('a conversation that %s', (_what, now, joined) =>
  expect(joinConversation(Buffer.from(BEFORE), Buffer.from(now))?.toString()).toBe(joined),
);
