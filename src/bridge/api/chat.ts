/*
 * Carries a chat between a page and the main process in both directions. Requests start or abort
 * the work, while the answer comes back in pieces through the `onAIStream...` subscriptions. Three
 * of the events ask the person something, and each has a member here that sends the reply together
 * with a `callId`.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { HilAnswer } from '../../shared/types/messages';
import type { Transport } from '../transport';

export function createChatApi({ on, request }: Transport) {
  return {
    aiStreamChat: request(IPC_CHANNELS.AI_STREAM_CHAT),
    aiGenerateText: request(IPC_CHANNELS.AI_GENERATE_TEXT),
    // Without an answer the record still has the key: `{ callId, answer: undefined }`.
    sendAIHilResponse: (callId: string, answer?: HilAnswer) =>
      request(IPC_CHANNELS.AI_HIL_RESPONSE)({ callId, answer }),
    aiAbort: request(IPC_CHANNELS.AI_ABORT),
    aiTestConnection: request(IPC_CHANNELS.AI_TEST_CONNECTION),
    getToolCatalog: request(IPC_CHANNELS.AI_TOOLS_GET_CATALOG),
    sendAIBashConfirmResponse: (callId: string, approved: boolean) =>
      request(IPC_CHANNELS.AI_BASH_CONFIRM_RESPONSE)({ callId, approved }),
    // `projectId` can be a string, null or left out, and the three stay distinct in the record
    // that is built here.
    projectConfirmResponse: (callId: string, confirmed: boolean, projectId?: string | null) =>
      request(IPC_CHANNELS.AI_PROJECT_CONFIRM_RESPONSE)({ callId, confirmed, projectId }),

    onAIStreamChunk: on(IPC_CHANNELS.AI_STREAM_CHUNK),
    onAIStreamDone: on(IPC_CHANNELS.AI_STREAM_DONE),
    onAIStreamError: on(IPC_CHANNELS.AI_STREAM_ERROR),
    onAIStreamReasoning: on(IPC_CHANNELS.AI_STREAM_REASONING),
    onAIStreamToolCall: on(IPC_CHANNELS.AI_STREAM_TOOL_CALL),
    onAIStreamToolResult: on(IPC_CHANNELS.AI_STREAM_TOOL_RESULT),
    onAIHilRequest: on(IPC_CHANNELS.AI_HIL_REQUEST),
    onAIBashConfirmRequest: on(IPC_CHANNELS.AI_BASH_CONFIRM_REQUEST),
    onAIProjectConfirmRequest: on(IPC_CHANNELS.AI_PROJECT_CONFIRM_REQUEST),
    onAIBashOutputStream: on(IPC_CHANNELS.AI_BASH_OUTPUT_STREAM),
    onTaskCompleted: on(IPC_CHANNELS.TASK_COMPLETED),
    onSubagentProgress: on(IPC_CHANNELS.AI_SUBAGENT_PROGRESS),
    onSubagentStart: on(IPC_CHANNELS.AI_SUBAGENT_START),
    onSubagentDone: on(IPC_CHANNELS.AI_SUBAGENT_DONE),
  };
}
