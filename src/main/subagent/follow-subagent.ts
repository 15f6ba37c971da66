import type { Agent } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import { type AnswerDelta, textOfMessage } from '../../platform/llm';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { CallLog } from './call-log';

interface FollowOptions {
  subagentId: string;
  toolCallId: string;
  agentType: string;
  maxTurns: number;
  sender: EventSink;
  signal: AbortSignal;
}

/**
 * A unique id for a tool call of a sub-agent. Some endpoints number their calls from 0 in each conversation, and the
 * window matches questions, confirmations and command output by this id alone.
 */
export const callIdOf = (subagentId: string, toolCallId: string): string => `${toolCallId}-${subagentId}`;

/** Forwards a sub-agent's events to the window, counts its turns, and aborts it at the turn limit. */
export function followSubagent(
  agent: Agent,
  { subagentId, toolCallId, agentType, maxTurns, sender, signal }: FollowOptions,
): { turns: number; toolCalls: number; output: string; calls: CallLog } {
  const work = { turns: 0, toolCalls: 0, output: '', calls: new CallLog() };

  const forwardDelta = (update: AnswerDelta) => {
    if (update.type === 'text_delta') {
      sender.send(IPC_CHANNELS.AI_STREAM_CHUNK, { subagentId, chunk: update.delta });
    } else if (update.type === 'thinking_delta') {
      sender.send(IPC_CHANNELS.AI_STREAM_REASONING, { subagentId, chunk: update.delta });
    }
  };

  agent.subscribe((event) => {
    switch (event.type) {
      case 'turn_start':
        work.turns += 1;
        // The run may have been stopped while this task was still queued.
        if (work.turns > maxTurns || signal.aborted) agent.abort();
        return;
      case 'message_update':
        return forwardDelta(event.update);
      case 'message_end':
        work.output += textOfMessage(event.message); // only now is it known how much of the text was reasoning
        return;
      case 'tool_execution_start': {
        const { toolName: name, args } = event;
        const callId = callIdOf(subagentId, event.toolCallId);
        work.toolCalls += 1;
        work.calls.start(callId, name, args);
        const { turns, toolCalls } = work;
        const progress = { subagentId, toolCallId, agentType, turns, maxTurns, toolCalls, currentTool: name };
        sender.send(IPC_CHANNELS.AI_STREAM_TOOL_CALL, {
          subagentId,
          callId,
          name,
          args: JSON.stringify(args),
        });
        sender.send(IPC_CHANNELS.AI_SUBAGENT_PROGRESS, progress);
        return;
      }
      case 'tool_execution_end': {
        const { toolName: name, isError } = event;
        const callId = callIdOf(subagentId, event.toolCallId);
        const result = textOfMessage(event.result);
        work.calls.end(callId, name, event, signal.aborted);
        sender.send(IPC_CHANNELS.AI_STREAM_TOOL_RESULT, { subagentId, callId, name, result, isError });
      }
    }
  });
  return work;
}
