import {
  completeChat,
  textOfMessage,
  type AssistantMessage,
  type ModelRecord,
  type UserMessage,
} from '../../platform/llm';
import { FAILURES, errorOf } from '../../shared/failures';
import { startStopwatch } from '../../shared/stopwatch';
import { openTrace } from '../langfuse/open-trace';
import type { LangfuseTrace } from '../langfuse/tracer';
import { getProviderById } from '../settings/config-store';
import { buildCustomModel, extractProvider, resolveProviderConfig, type ModelSetting } from './model-access';
import { requestHeaders } from './request-headers';

export interface Question {
  config: ModelSetting;
  system?: string;
  prompt: UserMessage['content'];
  /** Sampling temperature: the lower, the less the answers to the same prompt vary. */
  temperature?: number;
  /** Token limit of the answer. A model whose answer is cut off there is asked again with its default limit. */
  maxTokens?: number;
  signal?: AbortSignal;
  timeoutMs?: number;
  /** How long to wait for a model that does not answer for now, as for `completeChat`. */
  patienceMs?: number;
  /** The name under which the endpoint logs the request. */
  title?: string;
  /** How traces show the call. Without it there is no trace. */
  trace?: { name: string; operation: string; input: object; outcome?: object };
}

/** Asks a model once, without tools, and returns its text, which may be empty. Throws when there is no answer. */
export async function askOnce(question: Question): Promise<string> {
  const { config, system, prompt, temperature, maxTokens, trace: shown } = question;
  const elapsed = startStopwatch();
  const { baseURL, modelName } = resolveProviderConfig(config);
  const context = {
    systemPrompt: system || undefined,
    messages: [{ role: 'user' as const, content: prompt, timestamp: Date.now() }],
  };
  const trace =
    shown &&
    openTrace({
      name: shown.name,
      model: modelName,
      provider: extractProvider(baseURL),
      input: shown.input,
      metadata: { operation: shown.operation },
    });
  trace?.startGeneration({
    input: context,
    modelParameters: { temperature, max_tokens: maxTokens },
    metadata: { provider: baseURL },
  });
  try {
    const answer = await complete(question, context, trace);
    const text = textOfMessage(answer);
    trace?.appendText(text);
    trace?.endGeneration();
    trace?.endTrace({ text, ...shown?.outcome }, { duration: elapsed() });
    return text;
  } catch (error) {
    trace?.fail(error);
    throw error;
  }
}

async function complete(
  { config, temperature, maxTokens, signal, timeoutMs, patienceMs, title = 'Marigrove AI Lab' }: Question,
  context: Parameters<typeof completeChat>[1],
  trace?: LangfuseTrace,
): Promise<AssistantMessage> {
  if (!config.providerId) throw errorOf(FAILURES.noModel);
  if (!getProviderById(config.providerId))
    throw new Error(`${FAILURES.noProvider.text}: ${config.providerId}`);
  const model = buildCustomModel(config);
  const timeout = timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs);
  const options = {
    apiKey: resolveProviderConfig(config).apiKey,
    headers: requestHeaders(title),
    temperature,
    patienceMs,
    signal: AbortSignal.any([signal, timeout].filter((one) => one !== undefined)),
  };
  const ask = async (asked: ModelRecord) => {
    const answer = await completeChat(asked, context, options);
    trace?.addUsage(answer.usage);
    return answer;
  };
  try {
    if (maxTokens === undefined) return await ask(model);
    const answer = await ask({ ...model, maxTokens });
    return answer.stopReason === 'length' ? await ask(model) : answer;
  } catch (error) {
    if (!timeout?.aborted || signal?.aborted) throw error;
    throw errorOf(FAILURES.modelTooSlow, { n: (timeoutMs ?? 0) / 1000 }, { cause: error });
  }
}
