import type { SessionEntry, SessionHeaderEntry, SessionMessageEntry } from '../../platform/session-files';
import { FAILURES } from '../../shared/failures';
import { partsOfSentFiles } from '../../shared/sent-file-parts';
import type { Conversation } from '../../shared/types/conversations';
import type { ChatMessage, MessagePart, ToolCallPart } from '../../shared/types/messages';
import { isRecord, textList, textOr } from '../../shared/values';
import { isMessageImages, isMessageSnapshot, type MessageImagesEntry } from './session-records';

/** Converts the entries of a session file to the conversation that a window shows. */
export function mapSessionToConversation(
  entries: readonly SessionEntry[],
  header: SessionHeaderEntry | undefined,
  sessionId: string,
  sessionName?: string,
  title?: string,
): Conversation {
  const messages: ChatMessage[] = [];
  let isReplyOpen = false;
  const endReply = () => {
    const last = messages.at(-1);
    if (last?.role === 'assistant' && (isReplyOpen || !hasText(messages))) last.hasBrokenOff = true;
  };
  for (const entry of entries) {
    if (entry.type === 'message') {
      const { role, stopReason } = entry.message;
      if (role === 'user') endReply();
      // The model answers to each result. Other programs may store why a whole answer has ended, too.
      isReplyOpen = role === 'toolResult' || stopReason === 'aborted' || stopReason === 'error';
      addMessage(messages, entry);
    }
    if (entry.type === 'custom' && isMessageImages(entry.data)) addImages(messages, entry.data);
  }
  endReply();
  const unfinished = unfinishedAnswer(entries, messages);
  if (unfinished) messages.push(unfinished);
  return {
    id: header?.id ?? sessionId,
    title: title || sessionName || 'New Session',
    messages,
    createdAt: Date.parse(header?.timestamp ?? '') || Date.now(),
    updatedAt: Date.now(),
  };
}

/** Whether the newest reply says anything. Some models end without a word to the results of their tools. */
const hasText = (messages: readonly ChatMessage[]): boolean =>
  messages
    .slice(messages.findLastIndex(({ role }) => role === 'user') + 1)
    .some(({ parts }) => parts.some(({ type }) => type === 'text'));

function addMessage(messages: ChatMessage[], entry: SessionMessageEntry): void {
  const { message } = entry;
  if (message.role === 'toolResult') {
    // The flag of an MCP server is kept in the details.
    const hasFailed = [message, message.details].some((one) => isRecord(one) && one.isError === true);
    const parts = mergeResult(messages, {
      callId: textOr(message.toolCallId, ''),
      name: textOr(message.toolName, 'tool'),
      result: textFromContentBlocks(message.content),
      status: hasFailed ? 'error' : 'done',
    });
    if (parts.length > 0) messages.push(toChatMessage(entry, 'assistant', parts));
    return;
  }
  const parts = partsOf(message.content, messages); // also for hidden roles, whose tool results belong to calls
  if (parts.length === 0) return;
  // The answer of a model is stored before its tools run. Their results, which follow, replace this.
  for (const part of message.model === undefined ? [] : parts) {
    if (part.type !== 'tool_call' || part.result !== undefined) continue;
    Object.assign(part, { status: 'error', result: FAILURES.interruptedCall.text });
  }
  if (message.role === 'user' || message.role === 'assistant' || message.role === 'system') {
    messages.push(toChatMessage(entry, message.role, parts));
  }
}

function addImages(messages: ChatMessage[], { messageId, ...sent }: MessageImagesEntry): void {
  const message = messages.findLast(({ id }) => id === messageId);
  message?.parts.unshift(...partsOfSentFiles({ ...sent, files: textList(sent.files) }));
}

const toChatMessage = (
  entry: SessionMessageEntry,
  role: ChatMessage['role'],
  parts: MessagePart[],
): ChatMessage => ({ id: entry.id, role, parts, createdAt: Date.parse(entry.timestamp) });

function partsOf(content: unknown, earlier: ChatMessage[]): MessagePart[] {
  if (typeof content === 'string') return [{ type: 'text', text: content }];
  if (!Array.isArray(content)) return [];
  return content.flatMap((block: unknown) => (isRecord(block) ? partsOfBlock(block, earlier) : []));
}

/** Converts a content block, in any format that a version of the program has stored. */
function partsOfBlock(block: Record<string, unknown>, earlier: ChatMessage[]): MessagePart[] {
  const status = block.isError === true ? 'error' : 'done';
  switch (block.type) {
    case 'text':
      return typeof block.text === 'string' && block.text ? [{ type: 'text', text: block.text }] : [];
    case 'thinking':
      return [{ type: 'reasoning', text: textOr(block.text, textOr(block.thinking, '')) }];
    case 'tool_use':
    case 'toolUse':
    case 'toolCall': {
      const call: ToolCallPart = {
        type: 'tool_call',
        name: textOr(block.name, 'tool'),
        args: stringifyToolArgs(block.input ?? block.arguments ?? block.args),
        callId: textOr(block.id, textOr(block.toolCallId, '')),
        status,
      };
      return [typeof block.result === 'string' ? { ...call, result: block.result } : call];
    }
    case 'tool_result':
      return mergeResult(earlier, {
        callId: textOr(block.toolCallId, textOr(block.id, '')),
        name: textOr(block.name, textOr(block.toolName, 'tool')),
        result: textFromContentBlocks(block.content),
        status,
      });
    default:
      return [];
  }
}

/** Adds a tool result to its call; a result without a call becomes a separate call. */
function mergeResult(
  messages: ChatMessage[],
  outcome: Pick<ToolCallPart, 'callId' | 'name' | 'result' | 'status'>,
): MessagePart[] {
  const call = findToolPart(messages, outcome.callId);
  if (!call) return [{ type: 'tool_call', args: '{}', ...outcome }];
  call.result = outcome.result;
  call.status = outcome.status;
  return [];
}

/** The newest call with that id; without an id, the newest call of all. */
export function findToolPart(messages: ChatMessage[], callId: string | undefined): ToolCallPart | null {
  // Plain loops for speed: the search for a missing call goes through the whole conversation.
  for (let m = messages.length - 1; m >= 0; m--) {
    const parts = messages[m]?.parts ?? [];
    for (let p = parts.length - 1; p >= 0; p--) {
      const part = parts[p];
      if (part?.type === 'tool_call' && (!callId || part.callId === callId)) return part;
    }
  }
  return null;
}

export function textFromContentBlocks(content: unknown): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return JSON.stringify(content) ?? '';
  return content.map(textOfBlock).filter(Boolean).join('\n');
}

function textOfBlock(block: unknown): string {
  if (typeof block === 'string') return block;
  if (block === null || block === undefined || (isRecord(block) && block.isForModel === true)) return '';
  if (isRecord(block) && block.type === 'text') return textOr(block.text, '');
  return JSON.stringify(block);
}

export function stringifyToolArgs(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === undefined || value === null ? '{}' : JSON.stringify(value);
}

/** The snapshot of an answer that was still being streamed when the session was last stored. */
function unfinishedAnswer(
  entries: readonly SessionEntry[],
  messages: ChatMessage[],
): ChatMessage | undefined {
  const answeredAt = messages.findLast((message) => message.role === 'assistant')?.createdAt ?? -Infinity;
  let newest: ChatMessage | undefined;
  let newestTime = answeredAt;
  for (const entry of entries) {
    if (entry.type !== 'custom' || entry.customType !== 'message_snapshot') continue;
    const time = Date.parse(entry.timestamp);
    if (!(time > newestTime) || !isMessageSnapshot(entry.data)) continue;
    const { messageId, role, parts, createdAt } = entry.data;
    newest = { id: messageId, role, parts, createdAt };
    newestTime = time;
  }
  return newest && newest.parts.length > 0 ? newest : undefined;
}
