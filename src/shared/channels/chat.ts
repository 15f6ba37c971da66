/*
 * Carries a chat between the page and the main process in both directions. A request starts the
 * stream but answers with nothing; text, reasoning, tool calls, the end and errors come as events.
 * Some events are questions, and their answers go back as separate requests, so a listener has to
 * be in place before the stream starts or early events are missed.
 */
import { event, request } from '../channel';
import type {
  BashConfirmRequest,
  BashConfirmResponse,
  ConnectionTestResult,
  GenerateTextRequest,
  HilRequest,
  HilResponse,
  ProjectConfirmRequest,
  ProjectConfirmResponse,
  StreamChatConfig,
  StreamChatRequest,
  ToolCatalogEntry,
} from '../types/chat';
import type {
  BashOutputChunk,
  StreamChunkPayload,
  StreamDonePayload,
  StreamErrorPayload,
  StreamToolCallPayload,
  StreamToolResultPayload,
  SubagentDonePayload,
  SubagentProgressPayload,
  SubagentStartPayload,
  TaskCompletedPayload,
} from '../types/stream-events';

/**
 * Three events pair with a response request: AI_HIL_REQUEST, AI_BASH_CONFIRM_REQUEST and
 * AI_PROJECT_CONFIRM_REQUEST. Change the payloads of a pair together. Text and reasoning chunks
 * share one payload type, so only the channel tells them apart. The two entries at the end are
 * bare strings: they lack the phantom member and do not fit where a RequestChannel or EventChannel
 * is expected.
 */
export const CHAT_CHANNELS = {
  AI_STREAM_CHAT: request<[payload: StreamChatRequest], void>('ai:stream-chat'),
  AI_GENERATE_TEXT: request<[payload: GenerateTextRequest], string>('ai:generate-text'),
  AI_HIL_RESPONSE: request<[response: HilResponse], boolean>('ai:hil-response'),
  AI_ABORT: request<[sessionId?: string], void>('ai:abort'),
  AI_TEST_CONNECTION: request<[config: StreamChatConfig], ConnectionTestResult>('ai:test-connection'),
  AI_TOOLS_GET_CATALOG: request<[], ToolCatalogEntry[]>('ai:tools-get-catalog'),
  AI_BASH_CONFIRM_RESPONSE: request<[response: BashConfirmResponse], boolean>('ai:bash-confirm-response'),
  AI_PROJECT_CONFIRM_RESPONSE: request<[response: ProjectConfirmResponse], boolean>(
    'ai:project-confirm-response',
  ),

  AI_STREAM_CHUNK: event<StreamChunkPayload>('ai:stream-chunk'),
  AI_STREAM_DONE: event<StreamDonePayload>('ai:stream-done'),
  AI_STREAM_ERROR: event<StreamErrorPayload>('ai:stream-error'),
  AI_STREAM_REASONING: event<StreamChunkPayload>('ai:stream-reasoning'),
  AI_STREAM_TOOL_CALL: event<StreamToolCallPayload>('ai:stream-tool-call'),
  AI_STREAM_TOOL_RESULT: event<StreamToolResultPayload>('ai:stream-tool-result'),
  AI_HIL_REQUEST: event<HilRequest>('ai:hil-request'),
  AI_SUBAGENT_PROGRESS: event<SubagentProgressPayload>('ai:subagent-progress'),
  AI_SUBAGENT_START: event<SubagentStartPayload>('ai:subagent-start'),
  AI_SUBAGENT_DONE: event<SubagentDonePayload>('ai:subagent-done'),
  AI_BASH_CONFIRM_REQUEST: event<BashConfirmRequest>('ai:bash-confirm-request'),
  AI_BASH_OUTPUT_STREAM: event<BashOutputChunk>('ai:bash-output-stream'),
  AI_PROJECT_CONFIRM_REQUEST: event<ProjectConfirmRequest>('ai:project-confirm-request'),
  TASK_COMPLETED: event<TaskCompletedPayload>('task:completed'),

  // Reserved: nothing asks or answers on these two.
  TASK_KILL: 'task:kill',
  TASK_LIST: 'task:list',
};
