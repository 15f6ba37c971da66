/*
 * Checks how the parts of a message are gathered into blocks and which of them fold into a trace.
 * Messages are written as strings with one letter per part, so a position in the string is the
 * part's index in the expected results. These strings go through groupMessageParts first, and its
 * blocks then feed groupForFinalAnswer and countTrace.
 */
import { expect, test } from 'vitest';

import type { MessagePart } from '../../../../shared/types/messages';
import { keepDraft } from '../../services/drafts';
import { countTrace, type DisplayItem, groupForFinalAnswer, groupMessageParts } from './message-parts';

/** "r" thinks, "t" says something, "q" asks, "d" declares a deliverable, "e" fails, "c" is a chart, "w" and "p" fail to write, a digit calls a tool. */
function makePart(letter: string): MessagePart {
  const call = (name: string): MessagePart => ({
    type: 'tool_call',
    name,
    args: '{}',
    callId: '',
    status: 'done',
  });
  switch (letter) {
    case 'r':
      return { type: 'reasoning', text: 'Hm' };
    case 't':
      return { type: 'text', text: 'So' };
    case 'e':
      return { type: 'error', text: 'No', hint: '', category: 'unknown', raw: '' };
    case 'c':
      return { type: 'echarts', config: '{}' };
    case 'q':
      return call('ask_user');
    case 'w':
      // The status stays "done"; only the result tells of the failure.
      return { ...call('write_file'), result: '{"error":"No"}' } as MessagePart;
    case 'p':
      return { ...call('publish_canvas'), result: '{"error":"No"}' } as MessagePart;
    case 'd':
      return call('create_deliverable');
    default:
      return call('read_note_content');
  }
}

const group = (letters: string) => groupMessageParts(letters.split('').map(makePart));

/** The part indices of every block. */
const placesOf = (blocks: ReturnType<typeof group>) =>
  blocks.map((block) => (block.type === 'single' ? block.originalIndex : block.originalIndices));

// A bare number is a single block, an inner list a group of calls. In "12r3t45" the reasoning at 2
// and the text at 4 break the run of calls, so 3 stands alone.
test.each([
  ['', []],
  ['r', [0]],
  ['r1', [0, 1]],
  ['123', [[0, 1, 2]]],
  ['1d2', [[0, 2]]], // no visible part between the two
  ['d', []],
  ['d1', [1]],
  ['1q2', [0, 1, 2]],
  ['12r3t45', [[0, 1], 2, 3, 4, [5, 6]]],
])('gathers the tool calls of "%s"', (letters, places) => expect(placesOf(group(letters))).toEqual(places));

/**
 * A trace shows as the places of its folded blocks, any other item as its own place or list of
 * places.
 */
const lookOf = (item: DisplayItem) =>
  item.type === 'trace' ? { folded: placesOf(item.blocks) } : placesOf([item.block])[0];

// The last text is the answer, or the last error where there is no text. In "r1t23e" the calls and
// the error after the text stay in view. In "w1t" the failed write is folded, because the group
// ends with a call that did not fail.
test.each([
  ['', []],
  ['t', [0]],
  ['tt', [0, 1]], // only words: there is no way to fold
  ['r', [{ folded: [0] }]],
  ['rt1rt', [{ folded: [0, 1, 2, 3] }, 4]],
  ['rt1t2t', [{ folded: [0, 1, 2, 3, 4] }, 5]],
  ['r1r2', [{ folded: [0, 1, 2, 3] }]],
  ['r1tc', [{ folded: [0, 1] }, 2, 3]],
  ['r1t23e', [{ folded: [0, 1] }, 2, [3, 4], 5]],
  ['qt', [{ folded: [0] }, 1]],
  ['r1e', [{ folded: [0, 1] }, 2]],
  ['r1rwt', [{ folded: [0, 1, 2] }, 3, 4]], // whatever the answer says
  ['r1rpt', [{ folded: [0, 1, 2] }, 3, 4]],
  ['w1t', [{ folded: [[0, 1]] }, 2]],
])('leaves the answer of "%s" in view', (letters, items) =>
  expect(groupForFinalAnswer(group(letters)).map(lookOf)).toEqual(items),
);

// A group counts by its calls, not as one, and a question counts as a tool; texts and errors count
// as nothing.
test.each([
  ['r123', { reasoning: 1, tools: 3 }],
  ['r12r34', { reasoning: 2, tools: 4 }],
  ['rtq1e', { reasoning: 1, tools: 2 }],
])('counts what "%s" took', (letters, count) => expect(countTrace(group(letters))).toEqual(count));

test('a question that has lapsed stays in view while it holds what the person has written', () => {
  // Drafts outlive a single call, so the test must clear this one itself before it expects the
  // question at 1 to fold.
  keepDraft('answer:', 'For my balc');
  expect(groupForFinalAnswer(group('rq1t')).map(lookOf)).toEqual([{ folded: [0, 2] }, 1, 3]);
  keepDraft('answer:', undefined);
  expect(groupForFinalAnswer(group('rq1t')).map(lookOf)).toEqual([{ folded: [0, 1, 2] }, 3]);
});
