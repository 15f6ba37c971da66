/*
 * Checks how stored session entries become the messages of a window. `restoreMessages` wraps plain
 * messages and snapshots as entries with the ids e0, e1 and so on, one second apart, and runs the
 * real conversion. `restore` flattens its result for the table of cases, while the test of
 * broken-off replies needs the full messages. Titles are tested without entries.
 */
import { expect, test } from 'vitest';

import type { SessionEntry, StoredMessage } from '../../platform/session-files';
import { mapSessionToConversation } from './restore-conversation';

const at = (second: number) => new Date(second * 1000).toISOString();

type Stored = StoredMessage | { snapshot: object };

/**
 * Leaves out `createdAt` and `hasBrokenOff`, so the table does not check them.
 */
const restore = (...stored: Stored[]) =>
  restoreMessages(...stored).map(({ id, role, parts }) => [id, role, ...parts]);

/** Each entry is one second younger than the one before. */
function restoreMessages(...stored: Stored[]) {
  const entries = stored.map((item, index): SessionEntry => {
    // The id is the position in the list, so a result that is merged into its call leaves a gap in
    // the ids shown. The timestamp decides whether a snapshot is newer than the last answer.
    const envelope = { id: `e${index}`, parentId: null, timestamp: at(index) };
    return 'snapshot' in item
      ? { ...envelope, type: 'custom', customType: 'message_snapshot', data: item.snapshot }
      : { ...envelope, type: 'message', message: item };
  });
  return mapSessionToConversation(entries, undefined, 'id').messages;
}

/**
 * The form in which a call is shown, with its arguments as JSON text; the cases override what
 * differs.
 */
const call = { type: 'tool_call', name: 'read', args: '{"path":"a.md"}', callId: 'c', status: 'done' };
const snapshot = {
  type: 'message_snapshot',
  messageId: 'live',
  role: 'assistant',
  parts: [{ type: 'text', text: 'so f' }],
  createdAt: 5,
  status: 'streaming',
};

// Each row holds a name, the stored items and the messages expected. In the first, the results of
// c and d arrive in later entries but change the calls in e1: c gets its blocks joined by line
// breaks without the one for the model, and "late" replaces the "own" of d. In the fourth, the
// malformed snapshot is the newer one, so the valid one shows only if the other is rejected. In
// the last, the snapshot from second 0 is older than the answer from second 1 and is dropped.
test.each<[string, Parameters<typeof restore>, unknown[][]]>([
  [
    'a result belongs to its call, in whatever form each was stored',
    [
      { role: 'user', content: 'What?' },
      {
        role: 'assistant',
        content: [
          { type: 'thinking', thinking: 'Hm' },
          { type: 'thinking', text: 'Hm!' },
          { type: 'text', text: '' },
          { type: 'toolCall', id: 'c', name: 'read', arguments: { path: 'a.md' } },
          { type: 'tool_use', id: 'd', name: 'read', input: '{"path":"a.md"}', result: 'own' },
          { type: 'text', text: 'Done' },
          'stray',
        ],
      },
      {
        role: 'toolResult',
        toolCallId: 'c',
        content: [
          { type: 'text', text: 'one' },
          'two',
          { type: 'image' },
          { type: 'text', text: 'Seen before', isForModel: true },
        ],
      },
      { role: 'tool', content: [{ type: 'tool_result', id: 'd', content: 'late', isError: true }] },
    ],
    [
      ['e0', 'user', { type: 'text', text: 'What?' }],
      [
        'e1',
        'assistant',
        { type: 'reasoning', text: 'Hm' },
        { type: 'reasoning', text: 'Hm!' },
        { ...call, result: 'one\ntwo\n{"type":"image"}' },
        { ...call, callId: 'd', result: 'late', status: 'error' },
        { type: 'text', text: 'Done' },
      ],
    ],
  ],
  [
    'a call of a model without a result was interrupted',
    [
      {
        role: 'assistant',
        model: 'm',
        content: [{ type: 'toolCall', id: 'c', name: 'read', arguments: {} }],
      },
    ],
    [
      [
        'e0',
        'assistant',
        { ...call, args: '{}', status: 'error', result: 'No result: the call was interrupted.' },
      ],
    ],
  ],
  [
    'a result without a call is a call of its own',
    [{ role: 'toolResult', toolCallId: 'x', toolName: 'grep', content: 'found', isError: true }],
    [
      [
        'e0',
        'assistant',
        { ...call, name: 'grep', args: '{}', callId: 'x', result: 'found', status: 'error' },
      ],
    ],
  ],
  [
    'an unfinished answer stands last',
    [{ role: 'user', content: 'Go' }, { snapshot }, { snapshot: { ...snapshot, parts: 'none' } }],
    [
      ['e0', 'user', { type: 'text', text: 'Go' }],
      ['live', 'assistant', { type: 'text', text: 'so f' }],
    ],
  ],
  [
    'an answer that was finished later replaces it',
    [{ snapshot }, { role: 'assistant', content: 'so far' }],
    [['e1', 'assistant', { type: 'text', text: 'so far' }]],
  ],
])('%s', (_, stored, shown) => expect(restore(...stored)).toEqual(shown));

test('a reply that was stopped, or says nothing to the result of a tool, is not complete', () => {
  const question: StoredMessage = { role: 'user', content: 'And now?' };
  const stopped: StoredMessage = { role: 'assistant', content: 'Once upon', stopReason: 'aborted' };
  // Takes a different id each time: no call matches, so each result becomes an assistant message
  // under its own entry id. A repeated id would merge into the earlier one.
  const found = (toolCallId: string): StoredMessage => ({ role: 'toolResult', toolCallId, content: 'found' });
  const whole: StoredMessage = { role: 'assistant', content: 'There.', stopReason: 'stop' };
  const messages = restoreMessages(
    stopped,
    question,
    found('a'),
    question,
    found('b'),
    whole,
    question,
    found('c'),
    question,
    found('d'),
    { role: 'assistant', content: [] },
  );
  const incomplete = messages.filter(({ hasBrokenOff }) => hasBrokenOff).map(({ id }) => id);
  // e0 was aborted; e2 and e7 are results followed directly by a question. e5 answers e4 with
  // text, so neither is marked. The empty e10 adds no message, which leaves e9 last, without any
  // text since the question e8.
  expect(incomplete).toEqual(['e0', 'e2', 'e7', 'e9']);
});

test.each([
  [undefined, undefined, 'New Session'],
  ['Mine', undefined, 'Mine'],
  ['Mine', 'Asked for', 'Asked for'],
])('a session named %j, asked for as %j, is called %j', (name, title, shown) => {
  // Compares only these two fields, because without a header both times come from the clock.
  expect(mapSessionToConversation([], undefined, 'id', name, title)).toMatchObject({
    id: 'id',
    title: shown,
  });
});
