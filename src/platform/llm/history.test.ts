/*
 * Checks how a stored conversation is converted to the request format and repaired on the way.
 * Small builders make the stored messages, `toWireMessages` converts them, and `outline` flattens
 * the outcome to short lines that a table can compare. That table covers order, ids, results and
 * content. Reasoning and sealed data do not show in an outline, so two further tables read those
 * fields from the first converted message. The fixtures are shared, and variants are made by
 * spreading them into new objects.
 */
import { expect, test } from 'vitest';

import { toWireMessages, type ReasoningReturn } from './history';
import type { AssistantMessage, Message, ToolResultMessage } from './messages';
import { endpointOf, type ModelRecord } from './model';

/**
 * The id equals the `model` that `assistant` writes. Such answers name no endpoint, so by default
 * they count as this model's own and keep their call ids; a target with another id makes them
 * foreign.
 */
const model: ModelRecord = {
  id: 'model-a',
  name: 'model-a',
  api: 'openai-completions',
  provider: 'test',
  baseUrl: '',
  reasoning: false,
  input: ['text', 'image'],
  cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
  contextWindow: 1,
  maxTokens: 1,
};
/**
 * Without 'image' here, the conversion drops pictures, and a question that held nothing else
 * becomes "(empty message)".
 */
const textOnly: ModelRecord = { ...model, input: ['text'] };

/**
 * The conversion goes by the order of the list and does not read timestamps, so 0 will do
 * everywhere.
 */
const user = (content: string): Message => ({ role: 'user', content, timestamp: 0 });
/** Stored answers hold blocks of older and other shapes as well. */
const assistant = (...content: object[]): AssistantMessage => ({
  role: 'assistant',
  content: content as AssistantMessage['content'],
  api: '',
  provider: '',
  model: 'model-a',
  stopReason: 'stop',
  timestamp: 0,
});
/**
 * `as const` keeps the literal type; widened to `string`, the block would no longer fit the
 * content of a `ToolResultMessage`.
 */
const text = (words: string) => ({ type: 'text' as const, text: words });
/**
 * `more` is spread last, so it can add fields such as `sealed` or replace the defaults.
 */
const call = (id: string, more: object = {}) => ({
  type: 'toolCall',
  id,
  name: 'f',
  arguments: { n: 1 },
  ...more,
});
/**
 * A result finds its call by `toolCallId`, among the calls of the last answer before it.
 */
const result = (toolCallId: string, words: string): ToolResultMessage => ({
  role: 'toolResult',
  toolCallId,
  toolName: 'f',
  content: [text(words)],
  isError: false,
  timestamp: 0,
});

/** One line for each message: "a: words > id f {args}" for calls, "t id: words" for results. */
function outline(messages: Message[], target = model): string[] {
  return toWireMessages(messages, target).map((message) => {
    // Prints the id that is sent, so a renamed call must show the same new id here and in its `a:`
    // line.
    if (message.role === 'tool') return `t ${message.tool_call_id}: ${message.content}`;
    // As JSON, a plain string stays distinct from a list of parts, and line breaks show as \n.
    if (message.role !== 'assistant') return `u: ${JSON.stringify(message.content)}`;
    // An answer with calls but no text has the content null, which the outline prints as "a:
    // null".
    const calls = message.tool_calls ?? [];
    return [
      `a: ${message.content}`,
      ...calls.map(({ id, function: { name, arguments: args } }) => `> ${id} ${name} ${args}`),
    ].join(' ');
  });
}

/**
 * Each row holds a title, the stored messages, the expected outline and, where `model` does not
 * fit, another target. In the row with repeated ids, the first answer takes "x", so one id is in
 * use. The second "x" is therefore numbered from 1 and becomes call00001; the empty id then finds
 * two in use and becomes call00002. Their results still match by the stored ids.
 */
const cases: [name: string, messages: Message[], wire: string[], target?: ModelRecord][] = [
  [
    'an ordinary turn',
    [user('q'), assistant(text('I look.'), call('x')), result('x', 'found'), assistant(text('Here.'))],
    ['u: "q"', 'a: I look. > x f {"n":1}', 't x: found', 'a: Here.'],
  ],
  [
    'an order that was stopped before the first word of its answer',
    [user('q'), assistant(), assistant({ type: 'thinking', thinking: 'hm' }), user('r'), user('next')],
    ['u: "q"', 'a: (stopped)', 'u: "r"', 'a: (stopped)', 'u: "next"'],
  ],
  [
    'an answer that was stopped in the middle',
    [user('q'), { ...assistant(text('I emp')), stopReason: 'aborted' }, user('next')],
    ['u: "q"', 'a: I emp\n\n(stopped)', 'u: "next"'],
  ],
  [
    'a summary, which goes with the next question',
    [{ role: 'user', content: 's', isPreface: true, timestamp: 0 }, user('q')],
    ['u: "s\\n\\n---\\n\\nq"'],
  ],
  [
    'a summary that holds the order which was stopped',
    [{ role: 'user', content: 's', isPreface: true, timestamp: 0 }, assistant(), user('next')],
    ['u: "s"', 'a: (stopped)', 'u: "next"'],
  ],
  [
    'an answer that was stopped after its tools had ended',
    [user('q'), assistant(call('x')), result('x', 'found'), assistant(), user('next')],
    ['u: "q"', 'a: null > x f {"n":1}', 't x: found', 'a: (stopped)', 'u: "next"'],
  ],
  [
    'several answers to one question, as an agent with a goal gives them',
    [user('q'), assistant(text('One.')), assistant(), assistant(call('x')), result('x', 'found')],
    ['u: "q"', 'a: One.', 'u: "(go on)"', 'a: null > x f {"n":1}', 't x: found'],
  ],
  [
    'a call without a result',
    [user('q'), assistant(call('x'), call('y')), result('y', 'found'), user('next')],
    [
      'u: "q"',
      'a: null > x f {"n":1} > y f {"n":1}',
      't x: No result: the call was interrupted. What it had begun may have taken effect.',
      't y: found',
      'a: (stopped)',
      'u: "next"',
    ],
  ],
  [
    'results without a call',
    [result('z', 'lost'), user('q'), assistant(text('a')), result('x', 'lost'), user('next')],
    ['u: "q"', 'a: a', 'u: "next"'],
  ],
  [
    'a result behind a question follows its call',
    [user('q'), assistant(call('x')), user('next'), result('x', 'found')],
    ['u: "q"', 'a: null > x f {"n":1}', 't x: found', 'a: (stopped)', 'u: "next"'],
  ],
  [
    'ids that repeat or are missing',
    [
      user('q'),
      assistant(call('x')),
      result('x', 'one'),
      assistant(call('x'), call('')),
      result('x', 'two'),
      result('', 'three'),
    ],
    [
      'u: "q"',
      'a: null > x f {"n":1}',
      't x: one',
      'a: null > call00001 f {"n":1} > call00002 f {"n":1}',
      't call00001: two',
      't call00002: three',
    ],
  ],
  [
    "another model's ids",
    [user('q'), assistant(call('toolu_01-x')), result('toolu_01-x', 'found')],
    ['u: "q"', 'a: null > call00000 f {"n":1}', 't call00000: found'],
    { ...model, id: 'model-b' },
  ],
  [
    'calls as the window saves them',
    [
      user('q'),
      assistant({ type: 'thinking', text: 'hm' }, { type: 'tool_use', id: 'x', name: 'f', input: '{"n":2}' }),
      result('x', ''),
      assistant({ type: 'tool_use', id: 'y', name: 'ein Name', input: 'broken {', result: 'done' }),
    ],
    ['u: "q"', 'a: null > x f {"n":2}', 't x: (no output)', 'a: null > y ein_Name {}', 't y: done'],
  ],
  [
    'images, for a model that sees',
    [
      {
        role: 'user',
        content: [text('what?'), { type: 'image', data: 'QQ==', mimeType: 'image/jpeg' }],
        timestamp: 0,
      },
    ],
    [
      'u: [{"type":"text","text":"what?"},{"type":"image_url","image_url":{"url":"data:image/jpeg;base64,QQ=="}}]',
    ],
  ],
  [
    'images, for one that does not',
    [{ role: 'user', content: [{ type: 'image', data: 'QQ==', mimeType: 'image/jpeg' }], timestamp: 0 }],
    ['u: "(empty message)"'],
    textOnly,
  ],
];

// Rows without a fourth element pass undefined, so `outline` falls back to `model`.
test.each(cases)('%s', (_name, messages, wire, target) => expect(outline(messages, target)).toEqual(wire));

/**
 * This `returnAs` is what lets the mode 'as received' send the reasoning back, provided the answer
 * is the model's own.
 */
const thinking = { type: 'thinking', thinking: 'hm', returnAs: 'reasoning_content' };
/**
 * There is no `id` inside, so an own call keeps its stored one. `extra_content` returns on the
 * call itself, while `reasoning_details` are gathered on the message.
 */
const sealed = { sealed: { extra_content: { mark: 1 }, reasoning_details: [{ data: 'abc' }] } };

// The first address differs from the stored one only by its final slash, which `endpointOf` strips
// before hashing, so the service counts as the same. The second hashes differently: the call gets
// a fresh id and loses its sealed data.
test.each([
  ['https://a.example/v1/', ['x', { mark: 1 }]],
  ['https://b.example/v1', ['call00000', undefined]],
])('ids and sealed data go back to the service that sent them: %s', (baseUrl, expected) => {
  // With an endpoint noted on the answer, the model's name alone no longer decides whose it is.
  const answer = {
    ...assistant(call('x', sealed)),
    endpoint: endpointOf({ ...model, baseUrl: 'https://a.example/v1' }),
  };
  const [message] = toWireMessages([answer], { ...model, baseUrl });
  // For any other role the list is empty, so the id is undefined and matches neither row.
  const [sent] = message?.role === 'assistant' ? (message.tool_calls ?? []) : [];
  expect([sent?.id, sent?.extra_content]).toEqual(expected);
});

// In the mode 'always', a call without stored reasoning gets a single space, and even another
// model's reasoning is sent. The last row has no call, so its reasoning is left out although the
// answer is the model's own.
test.each<[id: string, reasoning: ReasoningReturn, blocks: object[], expected: object]>([
  [
    'model-a',
    'as received',
    [thinking, call('x', sealed)],
    { reasoning_content: 'hm', reasoning_details: [{ data: 'abc' }], extra: { mark: 1 } },
  ],
  ['model-b', 'as received', [thinking, call('x', sealed)], {}],
  ['model-b', 'always', [thinking, call('x')], { reasoning_content: 'hm' }],
  ['model-a', 'always', [call('x')], { reasoning_content: ' ' }],
  ['model-a', 'never', [thinking, call('x')], {}],
  ['model-a', 'as received', [thinking, text('no call')], {}],
])('to %s reasoning goes back %s', (id, reasoning, blocks, expected) => {
  const [message] = toWireMessages(
    [assistant(...blocks)],
    { ...model, id },
    { reasoning, ownsUnmarked: true },
  );
  // Narrows the type for the destructuring below, and fails the test if no answer came first.
  if (message?.role !== 'assistant') throw new Error('no answer');
  const { reasoning_content, reasoning_details, tool_calls } = message;
  // `toEqual` treats undefined properties as absent, so `{}` in the table means that none of the
  // three was sent.
  expect({ reasoning_content, reasoning_details, extra: tool_calls?.[0]?.extra_content }).toEqual(expected);
});
