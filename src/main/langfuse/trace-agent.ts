import type { Agent, AgentToolResult } from '../../platform/agent';
import { textOfMessage } from '../../platform/llm';
import { isRecord, parseRecord } from '../../shared/values';
import type { LangfuseTrace } from './tracer';

type Generation = Parameters<LangfuseTrace['startGeneration']>[0];

/**
 * Records the work of an agent in a trace: its turns, texts, tokens and tool calls. Whoever opened the trace has to end it.
 */
export function traceAgent(agent: Agent, trace: LangfuseTrace, describeCall: () => Generation): void {
  let turns = 0;
  agent.subscribe((event) => {
    switch (event.type) {
      case 'turn_start':
        trace.startGeneration(describeCall());
        trace.startReasoningTurn((turns += 1));
        return;
      case 'message_update':
        if (event.update.type === 'text_delta') trace.appendText(event.update.delta);
        if (event.update.type === 'thinking_delta') trace.appendReasoning(event.update.delta);
        return;
      case 'message_end':
        trace.addUsage(event.message.usage);
        return;
      case 'tool_execution_start':
        trace.startToolCall(event.toolCallId, event.toolName, event.args);
        return;
      case 'tool_execution_end': {
        const resultText = textOfMessage(event.result);
        const isError = hasFailed(event);
        trace.endToolCall(event.toolCallId, { resultText, success: !isError }, isError);
        return;
      }
      case 'turn_end':
        trace.endReasoningTurn(event.toolResults.length);
    }
  });
}

/** Many tools return `{ error }` instead of throwing, and MCP servers set a flag, so that the model can react to it. */
export const hasFailed = ({ result, isError }: { result: AgentToolResult; isError: boolean }): boolean =>
  isError ||
  Boolean(parseRecord(textOfMessage(result))?.error) ||
  (isRecord(result.details) && result.details.isError === true);
