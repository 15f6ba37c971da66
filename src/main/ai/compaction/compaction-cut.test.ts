/*
 * Checks where a conversation is cut for a compaction, both an ordinary one and one after an
 * overflow. Conversations are written as short strings, which `entriesOf` turns into session
 * entries. The expected value is the id of the first message that stays, or undefined when nothing
 * may be compacted.
 */
import { expect, test } from 'vitest';

import type { SessionEntry, StoredRole } from '../../../platform/session-files';
import { findCutAfterOverflow, findCutPoint } from './compaction-cut';

/**
 * An unforced compaction needs 30% of the threshold as history, here 30,000 tokens, and aims to
 * keep 5%, here 5000. The sizes below lie around these two numbers.
 */
const LIMITS = { threshold: 100_000, contextWindow: 128_000 };
const ROLES: Partial<Record<string, StoredRole>> = {
  u: 'user',
  a: 'assistant',
  w: 'assistant',
  r: 'toolResult',
};

/**
 * "u100 a5k r" is a question of 100 tokens, an answer of 5000 and a result of 10. "w5k" is an answer that writes a file,
 * and "c2" compacts all before message 2.
 */
function entriesOf(conversation: string): SessionEntry[] {
  // Counts messages only, so a compaction between them takes no number: in "u a c1 u" the last
  // question is m2.
  let messages = 0;
  return conversation.split(' ').map((word, index): SessionEntry => {
    const [kind, size] = [word.slice(0, 1), word.slice(1) || '10'];
    const envelope = { parentId: null, timestamp: '2026-01-01T00:00:00.000Z' };
    if (kind === 'c') {
      const compaction = { type: 'compaction', summary: 's', firstKeptEntryId: `m${size}`, tokensBefore: 1 };
      // `type` is repeated because in `compaction` it has widened to string, which would not match
      // the union of entries.
      return { ...envelope, id: `c${index}`, ...compaction, type: 'compaction' };
    }
    const tokens = Number(size.replace('k', '000'));
    const file = { type: 'toolCall', name: 'write_file', arguments: { content: 'x'.repeat(tokens * 2) } };
    const content = kind === 'w' ? [file] : 'x'.repeat(tokens * 4);
    const message = { role: ROLES[kind] ?? 'system', content };
    return { ...envelope, id: `m${messages++}`, type: 'message', message };
  });
}

// In the last case m6 is where the recent tokens reach 5000, so the cut may be at m7 at the
// latest. The nearest question, m2, is tried first, but c5 has already replaced m0 to m4, so the
// answer m7 is taken.
test.each<[name: string, conversation: string, force: boolean, cut: string | undefined]>([
  ['keeps the newest questions whole', 'u10k a10k u10k a u1k a3k u1k a', false, 'm4'],
  ['needs enough history', 'u10k a10k u4k a u1k a3k u1k a', false, undefined],
  ['needs less history when it is forced', 'u10k a10k u4k a u1k a3k u1k a', true, 'm4'],
  ['has nothing to do in a short conversation', 'u a u a u a', true, undefined],
  ['has nothing to do with fewer than four messages', 'u40k a40k u', true, undefined],
  ['keeps the last question with a long answer', 'u a u a6k', true, 'm2'],
  ['keeps the last answer for the questions that wait', 'u10k a10k u10k a u a6k u20k u', false, 'm4'],
  ['cuts a long piece of work before an answer', 'u a20k r20k a r1k a r4k a r1k', false, 'm7'],
  ['counts what the agent has written', 'u w20k r w20k r w20k r w6k r', false, 'm7'],
  ['never cuts before a result', 'u a20k r20k a r r r r6k', false, 'm3'],
  ['does not keep a piece of work that is most of the conversation', 'u a u a40k r40k a r6k a', false, 'm7'],
  ['needs enough history since the previous one', 'u40k a40k u1k a c2 u2k a u2k a', false, undefined],
  ['continues after the previous one', 'u40k a40k u10k a c2 u2k a u4k a', false, 'm4'],
  ['never restores messages that the previous one removed', 'u40k a u a9k r a r6k a c5 a r', true, 'm7'],
])('a compaction %s', (_name, conversation, force, cut) => {
  const found = findCutPoint(entriesOf(conversation), LIMITS, { force });
  expect(found?.firstKeptEntryId).toBe(cut);
  // Ids count from m0, so a cut at m4 has exactly four messages before it.
  if (cut) expect(found?.toCompact.map(({ id }) => id)).toHaveLength(Number(cut.slice(1)));
});

test('without a threshold, the window decides', () => {
  const cutWith = (answer: string) =>
    findCutPoint(entriesOf(`u50k a${answer} u a6k u a`), { threshold: 0, contextWindow: 128_000 });
  // The minimum is now 85% of the window, 108,800 tokens. This history has 108,030, the next one
  // 109,030.
  expect(cutWith('52k')).toBeUndefined();
  expect(cutWith('53k')?.firstKeptEntryId).toBe('m2');
});

// In the second case 5010 tokens precede the unread question, so at most 2505 may stay: m2 and m3
// fit with 1010, and m1 would make it 3010.
test.each<[name: string, conversation: string, cut: string | undefined]>([
  ['a long conversation', 'u50k a50k u1k a1k u1k', 'm2'],
  ['a short one in a small window', 'u2k a2k u1k a u', 'm2'],
  ['one endless piece of work, but for what the model has not read', 'u a20k r20k a r1k a r r9k', 'm5'],
  ['one message that is too long by itself', 'u200k u', 'm1'],
  ['results that are too long by themselves', 'u a r9k r9k', undefined],
  ['a question that the model has just refused for its length', 'u200k', undefined],
  ['what an earlier compaction has left', 'u50k a50k u4k a c2 u', 'm4'],
  ['a conversation that cannot be the reason', 'u a u', undefined],
])('after an overflow, %s becomes at most half as long', (_name, conversation, cut) => {
  expect(findCutAfterOverflow(entriesOf(conversation), LIMITS)?.firstKeptEntryId).toBe(cut);
});
