import type { SteerRequest } from './chat';
import type { ChatMessage, ClassifiedAIError } from './messages';

/**
 * Where a stream event comes from. Events of a run carry its session, its message and a sequence number; events of a
 * sub-agent carry the sub-agent's id.
 */
export type StreamSource =
  | { sessionId: string; assistantMessageId: string; seq: number; subagentId?: undefined }
  | { subagentId: string; sessionId?: undefined; assistantMessageId?: undefined; seq?: undefined };

export type StreamChunkPayload = StreamSource & { chunk: string };

export type StreamToolCallPayload = StreamSource & {
  callId: string;
  name: string;
  /** JSON text. */
  args: string;
  /** Present while the model is still writing the arguments, absent once the tool starts. */
  status?: 'preparing';
};

export type StreamToolResultPayload = StreamSource & {
  callId: string;
  name: string;
  result: string;
  isError: boolean;
};

/** The ids that the request named. */
export interface StreamDonePayload {
  sessionId?: string;
  assistantMessageId?: string;
}

export interface StreamErrorPayload extends StreamDonePayload {
  error: ClassifiedAIError;
}

export interface SnapshotUpdatePayload {
  sessionId: string;
  message: ChatMessage;
  status: 'streaming' | 'done' | 'error';
}

export interface TokenUsagePayload {
  used: number;
  total: number;
  /** The conversation that is meant; absent means the one on screen. */
  sessionId?: string;
}

export interface BashOutputChunk {
  callId: string;
  data: string;
  stream: 'stdout' | 'stderr';
}

export interface TaskCompletedPayload {
  taskId: string;
  toolCallId: string;
  status: 'completed' | 'failed' | 'killed';
  exitCode: number | null;
  output: string;
}

export interface SubagentStartPayload {
  subagentId: string;
  /** The call that started it. */
  toolCallId: string;
  agentType: string;
  agentName: string;
  prompt: string;
  maxTurns: number;
  model: string;
  /** Epoch milliseconds. */
  startedAt?: number;
}

export interface SubagentProgressPayload {
  subagentId: string;
  toolCallId: string;
  agentType: string;
  turns: number;
  maxTurns: number;
  toolCalls: number;
  currentTool: string;
}

export interface TokenCounts {
  input: number;
  output: number;
  total: number;
}

export interface SubagentDonePayload {
  subagentId: string;
  success: boolean;
  turns: number;
  toolCalls: number;
  error?: string;
  tokenUsage?: TokenCounts;
}

/** What `SteerRequest` asked for, told to the window that asked. */
export type QueueUpdatePayload = SteerRequest;
