/*
 * Feeds hand-made stream chunks to an `AnswerBuilder` and checks the message that it puts
 * together. The first table covers the shapes in which text, reasoning and calls arrive; the later
 * ones cover endings, errors within a stream and token counts. Chunks come from `say`, with
 * `callOf` for a tool call, or are written out where the envelope itself is unusual. Each test
 * makes a new builder and adds its chunks in order, then reads the result from `finish` or
 * `message`; an error must already be thrown by `add`.
 */
import { expect, test } from 'vitest';

import { AnswerBuilder } from './answer';

/**
 * `reasoning: false` does not keep reasoning out of an answer: the rows below still expect it as a
 * block of its own.
 */
const model = {
  id: 'm',
  name: 'm',
  api: 'openai-completions' as const,
  provider: 'test',
  baseUrl: '',
  reasoning: false,
  input: ['text' as const],
  cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
  contextWindow: 1,
  maxTokens: 1,
};

/**
 * Without a second argument the chunk is one from the middle of a stream, where `finish_reason` is
 * null.
 */
const say = (delta: object, finish_reason: string | null = null) => ({
  id: 'x',
  object: 'chat.completion.chunk',
  choices: [{ index: 0, delta, finish_reason }],
});
/**
 * `more` is spread beside the id, so a row can add an `index` or vendor fields, or pass `{}` for a
 * call that has no index.
 */
const callOf = (more: object) => ({
  tool_calls: [{ id: 'c1', type: 'function', function: { name: 'find', arguments: '{"q":"a"}' }, ...more }],
});

/** Chunks in the shapes that vendors document, and the answer as "[reasoning]", text and "call(arguments)". */
test.each<[shape: string, chunks: object[], answer: string]>([
  [
    'an empty first chunk with filter results',
    [
      { choices: [], prompt_filter_results: [{ prompt_index: 0 }] },
      say({ role: 'assistant', content: '', refusal: null }),
      say({ content: 'Hi' }),
      say({}, 'stop'),
    ],
    'Hi',
  ],
  [
    'reasoning in a field of its own',
    [
      say({ content: null, reasoning_content: 'Hm' }),
      say({ content: 'Hi', reasoning_content: null }, 'stop'),
    ],
    '[Hm]Hi',
  ],
  [
    'reasoning as text and as details',
    [
      say({ content: '', reasoning: 'Hm', reasoning_details: [{ type: 'reasoning.text', text: 'Hm' }] }),
      say({ content: 'Hi' }, 'stop'),
    ],
    '[Hm]Hi',
  ],
  [
    'reasoning as a part of the content',
    [
      say({ content: [{ type: 'thinking', thinking: [{ type: 'text', text: 'Hm' }] }] }),
      say({ content: [{ type: 'text', text: 'Hi' }] }),
      say({ content: '!' }, 'stop'),
    ],
    '[Hm]Hi!',
  ],
  [
    'reasoning between tags',
    [say({ content: '<think>\nHm' }), say({ content: '\n</think>\n\nHi' }, 'stop')],
    '[\nHm\n]Hi',
  ],
  [
    'reasoning whose opening tag stood in the prompt',
    [say({ content: 'Hm' }), say({ content: '.\n</think>\n\nHi' }, 'stop')],
    '[Hm.]Hi',
  ],
  [
    'reasoning whose tag is never closed, because the answer is cut off',
    [say({ content: '<think>Hm' }, 'length')],
    '[Hm]',
  ],
  [
    'the tags in a code block',
    [
      say({ content: 'Write:\n```\n<think>\n' }),
      say({ content: 'a\n</think>\n```\nor\n```\n</think>\n```' }, 'stop'),
    ],
    'Write:\n```\n<think>\na\n</think>\n```\nor\n```\n</think>\n```',
  ],
  [
    'an answer about the tags',
    [say({ content: 'Close it with\n</thinking>, or <think>\n</think>\n' }, 'stop')],
    'Close it with\n</thinking>, or <think>\n</think>\n',
  ],
  [
    'the whole message beside each piece',
    [{ choices: [{ delta: { content: 'Hi' }, message: { content: 'Hi' }, finish_reason: 'stop' }] }],
    'Hi',
  ],
  [
    'the whole answer once more at the end',
    [
      say({ role: 'assistant', content: '<think>\nHm\n</think>\n\nHi' }),
      {
        object: 'chat.completion',
        choices: [{ finish_reason: 'stop', index: 0, message: { role: 'assistant', content: 'Hi' } }],
        base_resp: { status_code: 0, status_msg: '' },
      },
    ],
    '[\nHm\n]Hi',
  ],
  [
    'a call in one piece, that ends with "stop"',
    [say(callOf({ index: 0, extra_content: { google: { thought_signature: 's' } } }), 'stop')],
    'find({"q":"a"})',
  ],
  [
    'a call without an index',
    [say({ content: 'Hi', ...callOf({}) }), say({}, 'tool_calls')],
    'Hifind({"q":"a"})',
  ],
  ['a refusal', [say({ refusal: 'No' }), say({ refusal: '.' }, 'stop')], 'No.'],
])('%s', (shape, chunks, answer) => {
  // Dialects are cached by model id and base URL, and are learnt from answers too. With the shape
  // as its id, each row has a key of its own, so what one answer teaches cannot change how the
  // next row is read.
  const builder = new AnswerBuilder({ ...model, id: shape }, { messages: [] });
  for (const chunk of chunks) builder.add(chunk);
  const blocks = builder.finish().content.map((block) => {
    if (block.type === 'thinking') return `[${block.thinking}]`;
    return block.type === 'text' ? block.text : `${block.name}(${JSON.stringify(block.arguments)})`;
  });
  // Joined without a separator, so the order of the blocks and every blank character count:
  // "[Hm]Hi" fails if the line breaks after the closing tag stay in the text.
  expect(blocks.join('')).toBe(answer);
});

// Vendors differ in words and in case, so "STOP" and "end_turn" must both become "stop".
test.each([
  ['eos', 'stop'],
  ['eos_token', 'stop'],
  ['end_turn', 'stop'],
  ['stop_sequence', 'stop'],
  ['STOP', 'stop'],
  ['model_length', 'length'],
  ['max_tokens', 'length'],
  ['MAX_TOKENS', 'length'],
  ['content_filter', 'error'],
  ['insufficient_system_resource', 'error'],
])('an answer that ends with %j has the stop reason %j', (ending, stopReason) => {
  const builder = new AnswerBuilder(model, { messages: [] });
  builder.add(say({ content: 'Hi' }, ending));
  // The text must survive even when the stop reason is "error": such an ending is reported in the
  // message, not thrown.
  expect(builder.finish()).toMatchObject({ stopReason, content: [{ text: 'Hi' }] });
});

// The reason may stand in `error.message`, in JSON within `metadata.raw`, which wins over the
// general message beside it, or in `base_resp` with a status code other than 0.
test.each([
  [
    {
      error: { message: 'Overloaded', type: 'overloaded_error', code: 529 },
      choices: [{ delta: { content: '' }, finish_reason: 'error' }],
    },
    'Overloaded',
  ],
  [
    {
      error: {
        code: 502,
        message: 'Provider returned error',
        metadata: { raw: '{"detail":"Upstream is down"}' },
      },
    },
    'Upstream is down',
  ],
  [
    { id: 'x', choices: null, base_resp: { status_code: 1008, status_msg: 'insufficient balance' } },
    'insufficient balance',
  ],
])('an error in the middle of a stream is quoted without its JSON', (chunk, reason) => {
  const builder = new AnswerBuilder(model, { messages: [] });
  expect(() => builder.add(chunk)).toThrow(`The endpoint reported an error: ${reason}`);
});

// Both rows describe 920 tokens read. Counted apart, 20 + 900 cached make 920; counted in the
// prompt, the 900 are already among the 920 and must not be added again. With 5 tokens of output
// the total is 925.
test.each([
  ['apart', { prompt_tokens: 20, completion_tokens: 5, cache_read_input_tokens: 900 }],
  ['in the prompt', { prompt_tokens: 920, completion_tokens: 5, cached_tokens: 900 }],
])('a service that counts cached tokens %s has read the same prompt', (_, usage) => {
  const builder = new AnswerBuilder(model, { messages: [] });
  builder.add({ choices: [], usage });
  expect(builder.message.usage).toMatchObject({ input: 920, totalTokens: 925 });
});
