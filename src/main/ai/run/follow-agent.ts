import type { Agent } from '../../../platform/agent';
import { type AnswerDelta, type Usage, textOfMessage } from '../../../platform/llm';
import { startStopwatch, type Stopwatch } from '../../../shared/stopwatch';
import { prepareGuard } from '../../guard/guard';
import { hasFailed } from '../../langfuse/trace-agent';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import type { LiveMessage } from './live-message';
import { persistAgentTurn } from './persist-agent-turn';

/**
 * Gets the text of each answer when that has ended, because only then is it known how much of it was reasoning. `turn`
 * counts the answers in the run, between which the model used tools.
 */
export type TextDeltaListener = (delta: string, turn: number) => void;

interface Following {
  live: LiveMessage;
  /**
   * Stores every answer and tool result at once, also when no window is open: the tools of one turn may take hours, and
   * one of them may end the program.
   */
  session?: MarigroveSessionManager;
  onTextDelta?: TextDeltaListener;
  /** Called after each turn, when it is stored, with its token usage if the endpoint counts that. */
  onTurn: (usage?: Usage) => void;
}

export interface AgentWork {
  elapsed: Stopwatch;
  textDeltas: number;
  reasoningDeltas: number;
  toolCalls: number;
}

/** Subscribes to the events of an agent: sends them to the windows, stores them, and counts them. */
export function followAgent(agent: Agent, { live, session, onTextDelta, onTurn }: Following): AgentWork {
  const work: AgentWork = { elapsed: startStopwatch(), textDeltas: 0, reasoningDeltas: 0, toolCalls: 0 };
  let turns = 0;

  const handleDelta = (update: AnswerDelta) => {
    switch (update.type) {
      case 'text_delta':
        work.textDeltas += 1;
        return live.addText(update.delta);
      case 'thinking_delta':
        work.reasoningDeltas += 1;
        return live.addReasoning(update.delta);
      case 'toolcall_start':
        if (update.toolCall.name === 'bash') prepareGuard();
        return live.prepareCall(update.toolCall);
      case 'toolcall_delta':
        return live.prepareCall(update.toolCall, update.delta);
    }
  };

  agent.subscribe((event) => {
    switch (event.type) {
      case 'turn_start':
        turns += 1;
        return live.startTurn();
      case 'message_update':
        return handleDelta(event.update);
      case 'message_end':
        if (session) persistAgentTurn(session, event.message);
        onTextDelta?.(textOfMessage(event.message), turns);
        return;
      case 'tool_execution_start':
        work.toolCalls += 1;
        live.startCall(event.toolCallId, event.toolName, JSON.stringify(event.args));
        return;
      case 'tool_execution_end': {
        const { content, details } = event.result;
        session?.appendToolResult(event.toolCallId, event.toolName, content, event.isError, details);
        live.endCall(event.toolCallId, event.toolName, textOfMessage(event.result), hasFailed(event));
        return;
      }
      case 'turn_end': {
        live.endTurn();
        const { usage, stopReason } = event.message;
        if (usage || (stopReason !== 'error' && stopReason !== 'aborted')) onTurn(usage);
      }
    }
  });
  return work;
}
