import type { Message, ToolResultMessage } from '../../../platform/llm';
import type { MarigroveSessionManager } from '../../sessions/session-manager';

/** Stores an answer of the model, then the tool results that are known already, as the next request needs them. */
export function persistAgentTurn(
  session: MarigroveSessionManager,
  message: Message,
  toolResults: readonly ToolResultMessage[] = [],
): void {
  if (message.role !== 'assistant') return;
  const { content, usage, provider, model: modelId, endpoint, stopReason } = message;
  const hasBrokenOff = stopReason === 'aborted' || stopReason === 'error';
  session.appendAssistantMessage(
    content,
    usage,
    { provider, modelId, endpoint },
    hasBrokenOff ? stopReason : undefined,
  );
  for (const { toolCallId, toolName, content: answer, isError, details } of toolResults) {
    session.appendToolResult(toolCallId, toolName, answer, isError, details);
  }
}
