/*
 * Sends a single prompt to a model through `askOnce`, either the caller's own or a fixed one that
 * tries out a connection. The two differ in how they fail: `generateText` rejects with a sentence
 * for the person, while `testConnection` turns a failed call into a result.
 */
import { startStopwatch } from '../../shared/stopwatch';
import type { ConnectionTestResult, GenerateTextRequest } from '../../shared/types/chat';
import { messageOf } from '../../shared/values';
import { askOnce } from './ask-once';
import { summariseFailure } from './error-classification';
import type { ModelSetting } from './model-access';

const TEST_PROMPT = 'Say "OK" and nothing else.';

export const generateText = ({ config, system, prompt }: GenerateTextRequest): Promise<string> =>
  askOnce({
    config,
    system,
    prompt,
    trace: {
      name: 'ai.generate_text',
      operation: 'generate_text',
      input: { prompt, systemPrompt: system },
    },
  }).catch((error: unknown) => {
    // The sentence may leave out details, so the first error stays reachable as `cause`.
    throw new Error(summariseFailure(error), { cause: error });
  });

export async function testConnection(config: ModelSetting): Promise<ConnectionTestResult> {
  const elapsed = startStopwatch();
  const trace = {
    name: 'ai.test_connection',
    operation: 'test_connection',
    input: { prompt: TEST_PROMPT },
    outcome: { success: true },
  };
  try {
    const response = (await askOnce({ config, prompt: TEST_PROMPT, patienceMs: 0, trace })).trim();
    return { success: true, latency: elapsed(), response };
  } catch (error) {
    // The error's own text and not the sentence of `summariseFailure`, so its details are kept.
    const message = messageOf(error);
    return { success: false, latency: elapsed(), error: message };
  }
}
