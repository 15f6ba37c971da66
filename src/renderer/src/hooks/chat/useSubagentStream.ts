import { create } from 'zustand';

import { appendReasoningDelta, appendTextDelta } from '../../../../shared/answer-parts';
import type { MessagePart } from '../../../../shared/types/messages';
import type {
  StreamChunkPayload,
  SubagentProgressPayload,
  SubagentStartPayload,
  TokenCounts,
} from '../../../../shared/types/stream-events';
import { forgetOldest } from '../../lib/limited-cache';
import { applyToolCall, applyToolResult } from './chat-message-reducer';
import { getMessages } from './open-conversations';

export interface SubagentRun extends Omit<SubagentStartPayload, 'subagentId' | 'startedAt'> {
  id: string;
  status: 'running' | 'completed' | 'error';
  parts: MessagePart[];
  turns: number;
  toolCalls: number;
  /** Epoch milliseconds, as are all times here. */
  startTime: number;
  endTime?: number;
  currentTool?: string;
  error?: string;
  tokenUsage?: TokenCounts;
}

interface SubagentStream {
  /** In the order in which they started, of all conversations. */
  subagents: ReadonlyMap<string, SubagentRun>;
  /** The one whose work is shown. */
  activeSubagentId: string | null;
  /** Nobody asked to see it. */
  hasOpenedItself: boolean;
  /** The latest progress event of sub-agents, by the id of the tool call that started them. */
  progress: ReadonlyMap<string, SubagentProgressPayload>;
}

/** Of finished sub-agents; a long one takes a megabyte. */
const MOST_TRANSCRIPTS = 50;
const NONE: SubagentStream = {
  subagents: new Map(),
  activeSubagentId: null,
  hasOpenedItself: false,
  progress: new Map(),
};

/** Changes with every chunk of a sub-agent's text, so use it only in components that show it. */
export const useSubagentStream = create<SubagentStream>(() => NONE);

export function openSubagent(id: string): void {
  keepView(id);
  useSubagentStream.setState({ activeSubagentId: id, hasOpenedItself: false });
}
export function closeSubagent(): void {
  keepView(useSubagentStream.getState().activeSubagentId);
  useSubagentStream.setState({ activeSubagentId: null });
}
/**
 * Tool calls whose sub-agents the person has closed, or of which they have chosen one to read: the next one of the batch must
 * not come in its place.
 */
const keptViews = new Set<string>();
function keepView(id: string | null): void {
  const shown = getSubagent(id ?? '');
  if (shown) keptViews.add(shown.toolCallId);
}
export const getSubagent = (id: string): SubagentRun | undefined =>
  useSubagentStream.getState().subagents.get(id);

/**
 * Subscribes to the events of sub-agents. The returned function unsubscribes and clears the records. Not for the chat
 * screen alone: questions that a sub-agent asks while another view is shown would be lost.
 */
export function followSubagents(): () => void {
  const { api } = window;
  const change = (id: string | undefined, update: (run: SubagentRun) => Partial<SubagentRun>) => {
    const run = id === undefined ? undefined : getSubagent(id);
    if (run) put({ ...run, ...update(run) });
  };
  const append =
    (fold: typeof appendTextDelta) =>
    ({ subagentId, chunk }: StreamChunkPayload) => {
      if (chunk) change(subagentId, ({ parts }) => ({ parts: fold(parts, chunk) }));
    };

  const subscriptions = [
    api.onSubagentStart(({ subagentId: id, startedAt: startTime = Date.now(), ...start }) => {
      put({ id, ...start, status: 'running', parts: [], turns: 0, toolCalls: 0, startTime });
      if (!isOnScreen(start.toolCallId) || keptViews.has(start.toolCallId) || isWriting()) return;
      useSubagentStream.setState({ activeSubagentId: id, hasOpenedItself: true });
    }),
    api.onSubagentProgress((latest) => {
      const { subagentId, toolCallId, turns, toolCalls, currentTool } = latest;
      useSubagentStream.setState(({ progress }) => ({ progress: new Map(progress).set(toolCallId, latest) }));
      change(subagentId, () => ({ turns, toolCalls, currentTool }));
    }),
    api.onSubagentDone(({ subagentId, success, turns, toolCalls, error, tokenUsage }) => {
      change(subagentId, (run) => ({
        status: success ? 'completed' : 'error',
        turns,
        toolCalls,
        error,
        tokenUsage: tokenUsage ?? run.tokenUsage,
        endTime: Date.now(),
      }));
    }),
    api.onAIStreamChunk(append(appendTextDelta)),
    api.onAIStreamReasoning(append(appendReasoningDelta)),
    api.onAIStreamToolCall(({ subagentId, callId, name, args }) => {
      change(subagentId, ({ parts, toolCalls }) => ({
        parts: applyToolCall(parts, { callId, name, args }),
        toolCalls: toolCalls + 1,
      }));
    }),
    api.onAIStreamToolResult(({ subagentId, callId, result, isError }) => {
      // Side effects are ignored: a sub-agent's tools open nothing on screen.
      change(subagentId, ({ parts }) => ({
        parts: applyToolResult(parts, { callId, result, isError }, '').parts,
      }));
    }),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
    useSubagentStream.setState(NONE);
    keptViews.clear();
  };
}

/** The name of the sub-agent that a tool call comes from: the ids of its calls end with its own. */
export const useCallingSubagent = (callId: string): string | undefined =>
  useSubagentStream(({ subagents }) => subagents.get(/sub-\d+-\w+$/.exec(callId)?.[0] ?? '')?.agentName);

function put(run: SubagentRun): void {
  useSubagentStream.setState(({ subagents, activeSubagentId }) => {
    const next = new Map(subagents).set(run.id, run);
    const isInUse = ({ id, status }: SubagentRun) => status === 'running' || id === activeSubagentId;
    forgetOldest(next, MOST_TRANSCRIPTS, (one) => (isInUse(one) ? 0 : 1));
    return { subagents: next };
  });
}

/** True while the composer or an editor with text in it has the focus: no panel may open by itself then. */
const isWriting = (): boolean =>
  document.activeElement?.matches('[contenteditable]') === true && document.activeElement.textContent !== '';

/** A sub-agent of another conversation must not open beside this one. */
const isOnScreen = (toolCallId: string): boolean =>
  getMessages().some(({ parts }) =>
    parts.some((part) => part.type === 'tool_call' && part.callId === toolCallId),
  );
