import type { Agent } from '../../../platform/agent';
import { type AnswerDelta, type ToolResultMessage, type Usage, textOfMessage } from '../../../platform/llm';
import { parseRecord } from '../../../shared/values';
import type { LangfuseTrace } from '../../langfuse/tracer';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import type { LiveMessage } from './live-message';
import { persistAgentTurn } from './persist-agent-turn';

/** `turn` counts the model's answers in the run, between which it used tools. */
export type TextDeltaListener = (delta: string, turn: number) => void;

interface Following {
  live: LiveMessage;
  trace: LangfuseTrace;
  /** Stores every turn as soon as it ends, also when no window is open. */
  session?: MarigroveSessionManager;
  onTextDelta?: TextDeltaListener;
  /** Called with the token usage of each turn, which does not count its tool results, after the turn is stored. */
  onUsage: (usage: Usage, toolResults: readonly ToolResultMessage[]) => void;
}

export interface AgentWork {
  startedAt: number;
  textDeltas: number;
  reasoningDeltas: number;
  toolCalls: number;
}

/** Subscribes to the events of an agent: sends them to the windows, stores and traces them, and counts them. */
export function followAgent(
  agent: Agent,
  { live, trace, session, onTextDelta, onUsage }: Following,
): AgentWork {
  const work: AgentWork = { startedAt: Date.now(), textDeltas: 0, reasoningDeltas: 0, toolCalls: 0 };
  let turns = 0;

  const handleDelta = (update: AnswerDelta) => {
    switch (update.type) {
      case 'text_delta':
        work.textDeltas += 1;
        trace.appendText(update.delta);
        onTextDelta?.(update.delta, turns);
        return live.addText(update.delta);
      case 'thinking_delta':
        work.reasoningDeltas += 1;
        trace.appendReasoning(update.delta);
        return live.addReasoning(update.delta);
      case 'toolcall_start':
        return live.prepareCall(update.toolCall);
      case 'toolcall_delta':
        return live.prepareCall(update.toolCall, update.delta);
    }
  };

  agent.subscribe((event) => {
    switch (event.type) {
      case 'turn_start':
        turns += 1;
        trace.startReasoningTurn(turns);
        return live.startTurn();
      case 'message_update':
        return handleDelta(event.update);
      case 'tool_execution_start':
        work.toolCalls += 1;
        live.startCall(event.toolCallId, event.toolName, JSON.stringify(event.args));
        trace.startToolCall(event.toolCallId, event.toolName, event.args);
        return;
      case 'tool_execution_end': {
        const resultText = textOfMessage(event.result);
        const isError = event.isError || isErrorResult(resultText);
        live.endCall(event.toolCallId, event.toolName, resultText, isError);
        trace.endToolCall(event.toolCallId, { resultText, success: !isError }, isError);
        return;
      }
      case 'turn_end':
        trace.endReasoningTurn(event.toolResults.length);
        if (session) persistAgentTurn(session, event.message, event.toolResults);
        live.endTurn();
        if (event.message.usage) onUsage(event.message.usage, event.toolResults);
    }
  });
  return work;
}

/** Many tools return `{ error }` instead of throwing, so that the model can react to it. */
const isErrorResult = (resultText: string): boolean => Boolean(parseRecord(resultText)?.error);
