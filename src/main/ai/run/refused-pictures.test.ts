/*
 * Plays a model that refuses each request with the picture in it, and checks that the caller gets
 * the answer to the lighter second request. The wording of the refusal decides whether `onRefused`
 * is called as well.
 */
import { expect, test, vi } from 'vitest';

import type { AgentOptions } from '../../../platform/agent';
import { type Message, NO_USAGE } from '../../../platform/llm';
import { withoutRefusedPictures } from './refused-pictures';

// All four are repeated. Two of them begin with 500, and only the one that speaks of an image
// counts as lasting.
test.each([
  ['400 Bad Request: Only one image is allowed', true],
  ['500 Internal Server Error: image input is not supported', true],
  ['500 Internal Server Error: Restarting', false],
  ["400 Bad Request: This model's maximum context length is 8192 tokens", false],
])('after %j a model answers without earlier pictures; for good: %j', async (errorMessage, isForGood) => {
  const picture = { type: 'image' as const, data: 'aGl2ZQ==', mimeType: 'image/png' };
  const messages: Message[] = [{ role: 'user', content: [picture], timestamp: 0 }];
  const model = { api: 'openai-completions', provider: 'played', model: 'large' };
  // The content stays empty, because an answer with content is not taken for a refusal.
  const answer = { ...model, role: 'assistant', content: [], usage: NO_USAGE, timestamp: 0 } as const;
  const stream = vi.fn(async function* (_model, context) {
    const isRefused = JSON.stringify(context.messages).includes(picture.data);
    yield {
      type: 'done',
      message: { ...answer, ...(isRefused ? { stopReason: 'error', errorMessage } : { stopReason: 'stop' }) },
    };
  } as AgentOptions['stream']);
  const onRefused = vi.fn();
  const patient = withoutRefusedPictures(stream, { question: 'Which colour?', onRefused });
  const endings = [];
  for await (const event of patient({} as never, { messages } as never, {} as never)) endings.push(event);
  // Exactly one ending: the refused `done` event must be held back, not passed on before the
  // second one.
  expect(endings).toMatchObject([{ type: 'done', message: { stopReason: 'stop' } }]);
  expect(onRefused).toHaveBeenCalledTimes(isForGood ? 1 : 0);
});
