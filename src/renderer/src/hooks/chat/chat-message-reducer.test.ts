/*
 * Runs the reducers for stream events on small lists of parts and checks three things: the new
 * parts, the side effects of tool results, and which objects keep their identity. Small builders
 * make the parts, and curried helpers turn one event into a function from parts to parts, so that
 * a table row can name an event or chain several. The events and parts share the ids `call-1` and
 * `bg-1` by default, which is how a result, an output chunk or an end finds its call.
 */
import { expect, test } from 'vitest';

import { appendReasoningDelta, appendTextDelta } from '../../../../shared/answer-parts';
import type { ChatMessage, MessagePart, ToolCallPart } from '../../../../shared/types/messages';
import {
  applyBashOutput,
  applyEmptyStreamError,
  applyStreamError,
  applyTaskCompleted,
  applyTaskCompletedToMessages,
  applyToolCall,
  applyToolResult,
} from './chat-message-reducer';

const text = (value: string): MessagePart => ({ type: 'text', text: value });
const reasoning = (value: string): MessagePart => ({ type: 'reasoning', text: value });
/**
 * A running `bash` call unless `part` says otherwise. It has no `startedAt`, so a row that expects
 * the reducer to set one must name it.
 */
const call = (part: Partial<ToolCallPart> = {}): ToolCallPart => ({
  type: 'tool_call',
  name: 'bash',
  args: '{}',
  callId: 'call-1',
  hil: false,
  status: 'calling',
  ...part,
});

/**
 * An undefined `status` lets the reducer's default, `calling`, apply. The fixed 123 replaces the
 * current time, which would differ with each run; it shows up only in `bash` calls.
 */
const start =
  (name: string, callId = 'call-1', status?: 'preparing', args = '{}') =>
  (parts: MessagePart[]) =>
    applyToolCall(parts, { callId, name, args, status }, 123);
/**
 * Without a `callId` the reducer picks the last call whose status is `calling`. The effects are
 * dropped here; they have a table of their own below.
 */
const finish =
  (result: string, isError = false, callId?: string) =>
  (parts: MessagePart[]) =>
    applyToolResult(parts, { callId, result, isError }, 'c').parts;
const complete = (status: 'completed' | 'failed') => (parts: MessagePart[]) =>
  applyTaskCompleted(parts, { taskId: 'bg-1', toolCallId: 'call-1', status, exitCode: 0, output: 'done' });
const print =
  (data: string, stream: 'stdout' | 'stderr' = 'stdout') =>
  (parts: MessagePart[]) =>
    applyBashOutput(parts, { callId: 'call-1', data, stream });
const fail = (parts: MessagePart[]) =>
  applyStreamError(parts, { category: 'unknown', message: 'failed', hint: 'retry', raw: 'raw failure' });

/**
 * Results are compared as strings, so the keys must stand in the order in which
 * `applyTaskCompleted` writes them.
 */
const COMPLETED = '{"taskId":"bg-1","status":"completed","exitCode":0,"backgrounded":true,"output":"done"}';
const FAILURE: MessagePart = {
  type: 'error',
  text: 'failed',
  hint: 'retry',
  category: 'unknown',
  raw: 'raw failure',
};
/**
 * `backgrounded: true` keeps a `bash` call in `calling` after its result, which lets later output
 * still reach it.
 */
const BACKGROUNDED = '{"backgrounded":true,"taskId":"bg-1"}';

type Fold = (parts: MessagePart[]) => MessagePart[];

// In the row without a call id, `c` is done, so the search from the end passes it and stops at
// `b`. In the row of endless output, "old" and 65,536 new characters make 65,539, three over the
// limit, so exactly "old" is lost.
test.each<[what: string, parts: MessagePart[], fold: Fold, result: MessagePart[]]>([
  ['text grows', [text('Hel')], (parts) => appendTextDelta(parts, 'lo'), [text('Hello')]],
  [
    'text after a call is a new part',
    [text('Before'), call({ status: 'done' })],
    (parts) => appendTextDelta(parts, 'After'),
    [text('Before'), call({ status: 'done' }), text('After')],
  ],
  [
    'reasoning after text is a new part',
    [text('So')],
    (parts) => appendReasoningDelta(appendReasoningDelta(parts, 'Th'), 'ink'),
    [text('So'), reasoning('Think')],
  ],
  ['a call takes the place of an empty text', [text('')], start('bash'), [call({ startedAt: 123 })]],
  ['a question is marked', [], start('ask_user'), [call({ name: 'ask_user', hil: true })]],
  [
    'a prepared call gets its arguments, then starts',
    [call({ name: 'write_file', status: 'preparing' })],
    start('write_file', 'call-1', undefined, '{"path":"a.md"}'),
    [call({ name: 'write_file', args: '{"path":"a.md"}' })],
  ],
  [
    'a result finds its own call',
    [call({ name: 'generate_image' }), call({ name: 'text_to_speech', callId: 'call-2' })],
    finish('{}', false, 'call-1'),
    [
      call({ name: 'generate_image', status: 'done', result: '{}' }),
      call({ name: 'text_to_speech', callId: 'call-2' }),
    ],
  ],
  [
    'a result without a call id belongs to the latest call that runs',
    [call({ callId: 'a' }), call({ callId: 'b' }), call({ callId: 'c', status: 'done' })],
    finish('no', true),
    [
      call({ callId: 'a' }),
      call({ callId: 'b', status: 'error', result: 'no' }),
      call({ callId: 'c', status: 'done' }),
    ],
  ],
  [
    'a command in the background goes on printing',
    [call({ liveOutput: 'a' })],
    (parts) => print('b')(finish(BACKGROUNDED, false, 'call-1')(parts)),
    [call({ liveOutput: 'ab', result: BACKGROUNDED })],
  ],
  [
    'its end replaces what it printed',
    [call({ liveOutput: 'partial', liveError: 'x', result: BACKGROUNDED })],
    complete('completed'),
    [call({ status: 'done', result: COMPLETED })],
  ],
  [
    'of endless output the newest stays',
    [call({ liveError: 'old' })],
    print('n'.repeat(65_536), 'stderr'),
    [call({ liveError: 'n'.repeat(65_536) })],
  ],
  [
    'a failure ends what was running',
    [call(), call({ status: 'preparing' }), call({ status: 'done' })],
    fail,
    [
      call({ status: 'error', result: 'failed' }),
      call({ status: 'preparing' }),
      call({ status: 'done' }),
      FAILURE,
    ],
  ],
])('%s', (_, parts, fold, result) => {
  // Copied before the fold runs: a reducer that changed its input in place would otherwise go
  // unnoticed.
  const before = structuredClone(parts);
  // `toEqual` ignores keys that are undefined, so the live output that a reducer clears need not
  // appear in the expected part.
  expect(fold(parts)).toEqual(result);
  expect(parts).toEqual(before);
});

// `toBe` demands the very same list, not an equal copy. Each event here fails a different
// condition: the call no longer runs, no call has the id, arguments and status are the same as
// before, or an error part is already there.
test.each<[what: string, parts: MessagePart[], fold: Fold]>([
  ['output of a finished command', [call({ status: 'done' })], print('late')],
  ['the end of a foreign command', [call({ callId: 'other' })], complete('failed')],
  ['the same preparation once more', [call({ status: 'preparing' })], start('bash', 'call-1', 'preparing')],
  ['silence after a failure', [FAILURE], applyEmptyStreamError],
])('%s changes nothing', (_, parts, fold) => expect(fold(parts)).toBe(parts));

test('while a text grows, the other parts stay the same objects', () => {
  const parts = [call(), text('a')];
  expect(appendTextDelta(parts, 'b')[0]).toBe(parts[0]);
});

const NOTHING = { refreshCanvas: false, refreshFilePreview: false };
// Each row lists only what differs from `NOTHING`. The text `null` holds no record and so no
// identifier, hence no canvas opens, while `update_canvas` refreshes even after "ok", which is not
// JSON. The path in the answer of `read_note_content` opens nothing, as that tool has no case of
// its own.
test.each([
  [
    'create_canvas',
    '{"identifier":"canvas-1"}',
    { openCanvas: { identifier: 'canvas-1', conversationId: 'c' } },
  ],
  ['create_canvas', 'null', {}],
  ['update_canvas', 'ok', { refreshCanvas: true }],
  ['write_file', '{"path":"a.md","bytesWritten":1}', { openFilePreview: 'a.md', refreshFilePreview: true }],
  ['edit_file', '{"error":"not found"}', {}],
  ['set_session_title', '{"success":true,"title":"Tea"}', { updateTitle: 'Tea' }],
  ['set_session_title', '{"skipped":true,"reason":"named"}', {}],
  ['read_note_content', '{"path":"a.md"}', {}],
])('after %s answered %s the window does %j', (name, result, effects) => {
  const answered = (isError: boolean) => applyToolResult([call({ name })], { result, isError }, 'c').effects;
  expect(answered(false)).toEqual({ ...NOTHING, ...effects });
  // An error suppresses the effects even when the result text would otherwise cause them.
  expect(answered(true)).toEqual(NOTHING);
});

test('a command that outlives its run ends in the message that shows it', () => {
  const messages: ChatMessage[] = [
    { id: '1', role: 'user', parts: [text('Go')], createdAt: 0 },
    { id: '2', role: 'assistant', parts: [call({ result: BACKGROUNDED })], createdAt: 0 },
  ];
  // `as const` keeps `status` a literal type; as a plain string it would not fit the payload.
  const event = {
    taskId: 'bg-1',
    toolCallId: 'call-1',
    status: 'completed',
    exitCode: 0,
    output: 'done',
  } as const;
  const changed = applyTaskCompletedToMessages(messages, event);
  // The question keeps its identity because only messages of the assistant are changed.
  expect(changed[0]).toBe(messages[0]);
  expect(changed[1]?.parts).toEqual([call({ status: 'done', result: COMPLETED })]);
  // When no call matches, even the list itself is returned, not a copy with the same messages.
  expect(applyTaskCompletedToMessages(messages, { ...event, toolCallId: 'other' })).toBe(messages);
});
