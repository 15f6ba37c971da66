import { completeChat, textOfMessage } from '../../platform/llm';
import type { ConnectionTestResult, GenerateTextRequest } from '../../shared/types/chat';
import { messageOf } from '../../shared/values';
import { openTrace, usageDetailsOf } from '../langfuse/open-trace';
import { buildCustomModel, extractProvider, resolveProviderConfig, type ModelSetting } from './model-access';
import { requestHeaders } from './request-headers';

const TEST_PROMPT = 'Say "OK" and nothing else.';

interface Question {
  config: ModelSetting;
  system?: string;
  prompt: string;
  /** The lower, the less the answers to one prompt differ. */
  temperature?: number;
  /** How traces show the call. */
  trace: { name: string; operation: string; input: object; outcome?: object };
}

/** Asks a model once, without tools, and answers its text. Throws when there is none. */
export async function askOnce({
  config,
  system,
  prompt,
  temperature,
  trace: shown,
}: Question): Promise<string> {
  const startedAt = Date.now();
  const { apiKey, baseURL, modelName } = resolveProviderConfig(config);
  const trace = openTrace({
    name: shown.name,
    model: modelName,
    provider: extractProvider(baseURL),
    input: shown.input,
    metadata: { operation: shown.operation },
  });
  const messages = [{ role: 'user' as const, content: prompt, timestamp: Date.now() }];
  const systemPrompt = system || undefined;
  trace.startGeneration({ input: { messages, systemPrompt }, metadata: { provider: baseURL } });
  try {
    const context = { systemPrompt, messages };
    const headers = requestHeaders('Marigrove AI Lab');
    const answer = await completeChat(buildCustomModel(config), context, { apiKey, headers, temperature });
    const text = textOfMessage(answer);
    trace.appendText(text);
    trace.endGeneration({
      output: { role: 'assistant', content: text },
      usageDetails: answer.usage && usageDetailsOf(answer.usage),
    });
    trace.endTrace({ text, ...shown.outcome }, { duration: Date.now() - startedAt });
    return text;
  } catch (error) {
    trace.fail(error);
    throw error;
  }
}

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
  });

export async function testConnection(config: ModelSetting): Promise<ConnectionTestResult> {
  const startedAt = Date.now();
  const trace = {
    name: 'ai.test_connection',
    operation: 'test_connection',
    input: { prompt: TEST_PROMPT },
    outcome: { success: true },
  };
  try {
    const response = (await askOnce({ config, prompt: TEST_PROMPT, trace })).trim();
    return { success: true, latency: Date.now() - startedAt, response };
  } catch (error) {
    const message = messageOf(error);
    return { success: false, latency: Date.now() - startedAt, error: message };
  }
}
