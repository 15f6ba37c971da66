import { expect, test, vi } from 'vitest';

import type { AgentOptions } from '../../../platform/agent';
import { type Message, NO_USAGE } from '../../../platform/llm';
import { withoutRefusedParts } from './refused-parts';

const PICTURE = { type: 'image' as const, data: 'aGl2ZQ==', mimeType: 'image/png' };
const MODEL = { api: 'openai-completions', provider: 'played', model: 'large' };
const asked = (content: string | (typeof PICTURE)[]): Message => ({ role: 'user', content, timestamp: 0 });
const answered = (text: string): Message => ({
  ...MODEL,
  role: 'assistant',
  content: [{ type: 'text', text }],
  stopReason: 'stop',
  timestamp: 0,
});
const called: Message = {
  ...MODEL,
  role: 'assistant',
  content: [{ type: 'toolCall', id: 'c', name: 'fetch_url', arguments: {} }],
  stopReason: 'toolUse',
  timestamp: 0,
};
const fetched: Message = {
  role: 'toolResult',
  toolCallId: 'c',
  toolName: 'fetch_url',
  content: [{ type: 'text', text: 'BAD' }],
  isError: false,
  timestamp: 0,
};
const failed: Message = { ...MODEL, role: 'assistant', content: [], stopReason: 'error', timestamp: 0 };
const FILTERED = '400 Bad Request: Input data may contain inappropriate content.';

/** Asks a model that refuses every request with these words in it; resolves with what it got and how it ended. */
async function ask(messages: Message[], refused: string, errorMessage: string) {
  const requests: string[] = [];
  const stream = async function* (_model, context) {
    const text = JSON.stringify(context.messages);
    requests.push(text);
    const outcome = text.includes(refused) ? { stopReason: 'error', errorMessage } : { stopReason: 'stop' };
    const message = { ...MODEL, role: 'assistant', content: [], usage: NO_USAGE, timestamp: 0, ...outcome };
    yield { type: 'done', message };
  } as AgentOptions['stream'];
  const onRefused = vi.fn();
  const patient = withoutRefusedParts(stream, { question: 'What now?', onRefused });
  const endings = [];
  for await (const event of patient({} as never, { messages } as never, {} as never)) {
    endings.push(event.type === 'done' && event.message.stopReason);
  }
  return { requests, endings, refusedForGood: onRefused.mock.calls.map(([part]) => part as string) };
}

test.each([
  ['400 Bad Request: Only one image is allowed', true],
  ['413 Payload Too Large', true],
  ['500 Internal Server Error: image input is not supported', true],
  ['500 Internal Server Error: Restarting', false],
  ['403 Forbidden: Try again', false],
  ["400 Bad Request: This model's maximum context length is 8192 tokens", false],
])('after %j a model answers without earlier pictures; for good: %j', async (refusal, isForGood) => {
  const { endings, refusedForGood } = await ask([asked([PICTURE])], PICTURE.data, refusal);
  expect([endings, refusedForGood]).toEqual([['stop'], isForGood ? ['pictures'] : []]);
});

test.each<[string, Message[], refusal: string, ending: string, refusedForGood?: string]>([
  ['a question that a filter declined', [asked('BAD')], FILTERED, 'stop', 'questions'],
  ['a question that failed for another reason', [asked('BAD')], '422 Unprocessable', 'stop'],
  [
    'a web page that a filter declined',
    [asked('Read it'), called, fetched, failed],
    FILTERED,
    'stop',
    'questions',
  ],
  ['one that is refused without a reason', [asked('Read it'), called, fetched, failed], '403', 'stop'],
  [
    'one that was being read at a stop',
    [asked('Read it'), called, fetched],
    FILTERED,
    'stop',
    'unfinished work',
  ],
  ['a question with an answer', [asked('BAD'), answered('Hm.')], FILTERED, 'error'],
])(
  'of a refused request, %s is left out only where that is safe',
  async (_, earlier, refusal, ending, ...forGood) => {
    const summary: Message = { role: 'user', content: 'SUMMARY', isPreface: true, timestamp: 0 };
    const { requests, endings, refusedForGood } = await ask(
      [summary, ...earlier, asked('What now?')],
      'BAD',
      refusal,
    );
    expect([endings, refusedForGood]).toEqual([[ending], forGood]);
    expect(requests.at(-1)).toMatch(/SUMMARY.*What now\?/);
  },
);
