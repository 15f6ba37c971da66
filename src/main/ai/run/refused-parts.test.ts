/*
 * Checks when withoutRefusedParts repeats a refused request without the part that caused the
 * refusal. A played model refuses each request that contains a given piece of text and records
 * what it was sent. Every case makes two calls through the same wrapper, which shows both whether
 * the first call recovers and whether the second avoids the refused part.
 */
import { expect, test } from 'vitest';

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
/**
 * The empty answer that a refused request leaves behind. Unlike `answered`, it does not show that
 * the model accepted what came before it.
 */
const failed: Message = { ...MODEL, role: 'assistant', content: [], stopReason: 'error', timestamp: 0 };
const FILTERED = '400 Bad Request: Input data may contain inappropriate content.';

/** Asks a model that refuses every request with these words in it, twice in one run. Returns what it got, and the last end. */
async function ask(messages: Message[], refused: string, errorMessage: string) {
  const requests: string[] = [];
  // Records the request before deciding on it, so refused attempts count too. It searches the
  // serialized messages, which finds pictures, questions and tool results alike.
  const stream = async function* (_model, context) {
    const text = JSON.stringify(context.messages);
    requests.push(text);
    const outcome = text.includes(refused) ? { stopReason: 'error', errorMessage } : { stopReason: 'stop' };
    const message = { ...MODEL, role: 'assistant', content: [], usage: NO_USAGE, timestamp: 0, ...outcome };
    yield { type: 'done', message };
  } as AgentOptions['stream'];
  // Created once, outside the loop, because what it learns from the first refusal has to last
  // until the second call.
  const patient = withoutRefusedParts(stream, 'What now?');
  const endings = [];
  for (let call = 0; call < 2; call++) {
    for await (const event of patient({} as never, { messages } as never, {} as never)) {
      endings.push(event.type === 'done' && event.message.stopReason);
    }
  }
  return { requests, endings };
}

// The last column tells whether leaving something out can help. A question that already has an
// answer is kept, and a refused key or a full context is no fault of a single part, so these
// errors are passed on.
test.each<[what: string, earlier: Message[], refused: string, refusal: string, isAnswered: boolean]>([
  ['a picture that is one too many', [asked([PICTURE])], PICTURE.data, '400 Only one image is allowed', true],
  ['a picture that breaks the server', [asked([PICTURE])], PICTURE.data, '500 Internal Server Error', true],
  ['a picture that makes it too long', [asked([PICTURE])], PICTURE.data, '413 Payload Too Large', true],
  ['a question that a filter declined', [asked('BAD')], 'BAD', FILTERED, true],
  ['a web page that a filter declined', [asked('Read it'), called, fetched, failed], 'BAD', FILTERED, true],
  ['a web page that was being read at a stop', [asked('Read it'), called, fetched], 'BAD', '403', true],
  ['a question with an answer', [asked('BAD'), answered('Hm.')], 'BAD', FILTERED, false],
  ['a question that is too long', [asked('BAD')], 'BAD', '400 The maximum context length is 8192', false],
  ['a question that the key is refused for', [asked('BAD')], 'BAD', '401 Unauthorized', false],
])(
  'after %s a request is made once more where that can help',
  async (_, earlier, refused, refusal, isAnswered) => {
    // Stands before the conversation in every case and has to survive the removal, although it is
    // a user message like the declined question.
    const summary: Message = { role: 'user', content: 'SUMMARY', isPreface: true, timestamp: 0 };
    const { requests, endings } = await ask([summary, ...earlier, asked('What now?')], refused, refusal);
    expect(endings).toEqual(isAnswered ? ['stop', 'stop'] : ['error', 'error']);
    // With a retry, the first call takes two requests and the second call one, which makes 3.
    // Without it, each call is refused once, which makes 2.
    expect(requests).toHaveLength(isAnswered ? 3 : 2); // the second call does without from the start
    // Whatever was removed, the last request still holds the summary and, after it, the current
    // question.
    expect(requests.at(-1)).toMatch(/SUMMARY.*What now\?/);
  },
);
