/*
 * Describes a chat run for Langfuse: the trace is opened with the request and the system prompt,
 * each model call can be described from the current state of the agent, and the counters of
 * RunWork close the trace.
 */
import type { Agent, AgentState } from '../../../platform/agent';
import { openTrace } from '../../langfuse/open-trace';
import type { LangfuseTrace } from '../../langfuse/tracer';
import { extractProvider, resolveProviderConfig } from '../../model/model-access';
import { getVaultPath } from '../../vault/current-vault';
import type { AgentChat } from './agent-chat';
import type { RunWork } from './follow-agent';

export function openChatTrace(
  { session, messages, config }: AgentChat,
  { systemPrompt }: AgentState,
): LangfuseTrace {
  const { baseURL } = resolveProviderConfig(config);
  return openTrace({
    name: 'chat.completion',
    sessionId: session?.getSessionId(),
    model: config.modelId,
    provider: extractProvider(baseURL),
    input: { messages, systemPrompt },
    metadata: { vaultPath: getVaultPath() },
  });
}

/**
 * Copies the message array, so that messages added to the agent's own array later do not appear in
 * the input of this call.
 */
export const describeCall = ({ state: { model, messages, systemPrompt } }: Agent) => ({
  input: { messages: [...messages], systemPrompt },
  modelParameters: { temperature: 0.7 }, // only for comparing traces; the request does not set it
  metadata: { provider: model.baseUrl },
});

/**
 * Ends the generation before the trace that contains it. The duration is read at this moment, and
 * the counts are numbers of deltas, not of characters.
 */
export function endChatTrace(trace: LangfuseTrace, text: string, work: RunWork): void {
  const { textDeltas, reasoningDeltas, toolCalls, elapsed } = work;
  trace.endGeneration({
    output: { role: 'assistant', content: text, toolCalls },
    metadata: { reasoningChunks: reasoningDeltas },
  });
  trace.endTrace(
    { text, chunkCount: textDeltas, reasoningCount: reasoningDeltas, toolCallCount: toolCalls },
    { duration: elapsed() },
  );
}
