/*
 * Checks which deliverables are found in made-up tool calls, and how several calls about one thing
 * are merged. Small builders make the calls with arguments and results as JSON text, as the
 * extraction expects them, and most checks compare one line of text for each deliverable. Empty
 * fields are left out of that line, so a preview that is gone shows as a shorter line.
 */
import { expect, test } from 'vitest';

import type { ChatMessage, ToolCallPart } from '../../../../shared/types/messages';
import { extractDeliverablesFromMessages, extractMessageDeliverables } from './deliverables';

/**
 * A result that is a string is passed on as it is, so that a test can give one that is no JSON,
 * such as 'ok'.
 */
const call = (
  name: string,
  args: unknown,
  result: unknown,
  status: ToolCallPart['status'] = 'done',
): ToolCallPart => ({
  type: 'tool_call',
  name,
  callId: name,
  status,
  args: JSON.stringify(args),
  result: typeof result === 'string' ? result : JSON.stringify(result),
});
const answer = (id: string, ...parts: ToolCallPart[]): ChatMessage => ({
  id,
  role: 'assistant',
  parts,
  createdAt: 0,
});
const write = (path: string) => call('write_file', { path }, { path, bytesWritten: 1 });
/**
 * The fields go into both the arguments and the result, as some are read from the result first and
 * others, such as the content, from the arguments alone.
 */
const declare = (id: string, fields: object = {}) =>
  call('create_deliverable', { type: 'image', ...fields }, { success: true, deliverableId: id, ...fields });

/** Type, title, source and hint of all deliverables of one answer. */
const found = (...calls: ToolCallPart[]) =>
  extractDeliverablesFromMessages([answer('m', ...calls)], 'c').map(
    ({ type, title, source, sourceRef, preview }) =>
      [type, title, source, sourceRef, preview].filter(Boolean).join(' | '),
  );

// The last entry of a row is the expected line, or undefined when the call makes no deliverable.
// With an unreadable result the path comes from the arguments; a result that reports an error
// yields nothing.
test.each([
  ['a note', write('Notes\\Plan.MD'), 'document | Plan.MD | file | Notes/Plan.MD'],
  ['a script', write('run.js'), undefined],
  ['a folder with a dot', write('v1.md/readme'), undefined],
  ['a refused file', call('write_file', { path: 'a.md' }, { error: 'Path outside vault' }), undefined],
  ['a failed call', call('write_file', { path: 'a.md' }, 'Aborted', 'error'), undefined],
  ['an unreadable answer', call('write_file', { path: 'a.csv' }, 'ok'), 'data | a.csv | file | a.csv'],
  ['an answer that is null', call('write_file', { path: 'a.csv' }, 'null'), 'data | a.csv | file | a.csv'],
  [
    'an edit',
    call('edit_file', {}, { path: 'a.md', replacements: 3 }),
    'document | a.md | file | a.md | 3 changes',
  ],
  [
    'a canvas',
    call('create_canvas', {}, { canvasId: 'id', identifier: 'plan', title: 'Plan' }),
    'document | Plan.md | canvas | plan',
  ],
  [
    'speech',
    call('text_to_speech', {}, { success: true, filePath: '/v/a.mp3', fileName: 'a.mp3', textLength: 120 }),
    'audio | a.mp3 | file | /v/a.mp3 | 120 characters',
  ],
  ['a picture that failed', call('generate_image', {}, { success: false, filePath: '/v/a.png' }), undefined],
  ['a declaration', declare('d', { title: 'Chart' }), 'image | Chart | inline'],
])('%s', (_, part, expected) => expect(found(part)).toEqual(expected ? [expected] : []));

test('what several calls made of one file is one deliverable, with its first id and its last state', () => {
  const edit = call('edit_file', {}, { path: 'a.md', replacements: 2 });
  // The edit gave 'a.md' the first place and the later write keeps it there, but resets the count,
  // so the preview is gone.
  expect(found(edit, write('b.md'), write('a.md'))).toEqual([
    'document | a.md | file | a.md',
    'document | b.md | file | b.md',
  ]);
  // 2 changes, then 0 after the write, then 2 and 2 again: 4 changes.
  expect(found(edit, write('a.md'), edit, edit)).toEqual(['document | a.md | file | a.md | 4 changes']);
  const declared = declare('d', { title: 'Mine', sourceRef: 'a.md', source: 'file', content: 'x' });
  // The write decides type and title, while the id and the content of the declaration stay.
  expect(extractDeliverablesFromMessages([answer('m', declared, write('a.md'))], 'c')).toEqual([
    expect.objectContaining({ id: 'd', type: 'document', title: 'a.md', content: 'x' }),
  ]);
  // The other way round the declaration adds nothing, as the file is already known.
  expect(found(write('a.md'), declared)).toEqual(['document | a.md | file | a.md']);
  expect(found(declare('d'), declare('d'), declare('e'))).toHaveLength(2);
});

const question: ChatMessage = { id: 'q', role: 'user', parts: [], createdAt: 0 };

test('a podcast replaces the spoken parts that it was made of', () => {
  const speak = (fileName: string) =>
    call('text_to_speech', {}, { success: true, filePath: `/v/${fileName}`, fileName });
  const podcast = declare('d', { type: 'audio', title: 'Bees.mp3', source: 'file', sourceRef: 'Bees.mp3' });
  const messages = [
    answer('a', speak('0.mp3')),
    question,
    answer('b', speak('1.mp3'), speak('2.mp3'), podcast),
  ];
  const titles = extractDeliverablesFromMessages(messages, 'c').map(({ title }) => title);
  // '0.mp3' belongs to an earlier turn, so the podcast does not replace it.
  expect(titles).toEqual(['0.mp3', 'Bees.mp3']);
});

test('each turn has its own, under the id of its last answer', () => {
  const messages = [
    answer('a0', write('a.md')),
    question,
    answer('a1', write('a.md')),
    answer('a2'),
    question,
    answer('a3'),
  ];
  // 'a2' made nothing itself but ends the turn in which 'a1' wrote the file. The turn of 'a3' has
  // no deliverables and no entry.
  const titles = [...extractMessageDeliverables(messages, 'c')].map(([id, all]) => [id, all.length]);
  expect(titles).toEqual([
    ['a0', 1],
    ['a2', 1],
  ]);
  // Over the whole conversation the two writes of 'a.md' are one file.
  expect(extractDeliverablesFromMessages(messages, 'c')).toHaveLength(1);
});
