import type { Agent } from '../../../platform/agent';
import { type AnswerDelta, type Usage, textOfMessage } from '../../../platform/llm';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import { startStopwatch, type Stopwatch } from '../../../shared/stopwatch';
import { prepareGuard } from '../../guard/guard';
import { hasFailed } from '../../langfuse/trace-agent';
import { countNextRequest } from '../../model/token-estimation';
import { getAutoCompactTokenThreshold } from '../../settings/config-store';
import type { AgentChat } from './agent-chat';
import type { LiveMessage } from './live-message';
import { persistAgentTurn } from './persist-agent-turn';

/**
 * Gets the text of each answer when that has ended, because only then is it known how much of it was reasoning. `turn`
 * counts the answers in the run, between which the model used tools.
 */
export type TextDeltaListener = (delta: string, turn: number) => void;

/** What a run has come to by now. */
export interface RunWork {
  elapsed: Stopwatch;
  textDeltas: number;
  reasoningDeltas: number;
  toolCalls: number;
  hasAnswered: boolean;
  /** Of all model calls, those of sub-agents included. */
  tokens: number;
}

export const beginWork = (): RunWork => ({
  elapsed: startStopwatch(),
  textDeltas: 0,
  reasoningDeltas: 0,
  toolCalls: 0,
  hasAnswered: false,
  tokens: 0,
});

/**
 * Subscribes to the events of an agent: sends them to the windows, stores them, and counts them. Every answer and tool result is
 * stored at once, also when no window is open: the tools of one turn may take hours, and one of them may end the program.
 */
export function followAgent(
  agent: Agent,
  { run, sender, session, config, onTextDelta }: AgentChat,
  live: LiveMessage,
  work: RunWork,
): void {
  let turns = 0;

  /** Counts a turn when it is stored: for the window, for the next request and for the budget of a goal. */
  const countTurn = (usage?: Usage) => {
    const { providerId, modelId } = config;
    const counted = usage ? usage.totalTokens || usage.input + usage.output : 0;
    work.hasAnswered = true;
    work.tokens += counted;
    const totalTokens = counted || countNextRequest(agent.state);
    session?.appendRealUsage({ inputTokens: usage?.input ?? 0, totalTokens, providerId, modelId });
    sender.send(IPC_CHANNELS.AI_TOKEN_USAGE, {
      sessionId: run.sessionId,
      used: totalTokens,
      total: getAutoCompactTokenThreshold(),
    });
  };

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
        if (usage || (stopReason !== 'error' && stopReason !== 'aborted')) countTurn(usage);
      }
    }
  });
}
