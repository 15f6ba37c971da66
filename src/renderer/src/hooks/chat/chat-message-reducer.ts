import { applyCarriageReturns } from '../../../../shared/carriage-returns';
import { endOf } from '../../../../shared/cut-text';
import { FAILURES, textOf } from '../../../../shared/failures';
import type {
  ChatMessage,
  ClassifiedAIError,
  MessagePart,
  ToolCallPart,
} from '../../../../shared/types/messages';
import type { BashOutputChunk, TaskCompletedPayload } from '../../../../shared/types/stream-events';
import { textOr } from '../../../../shared/values';
import { parseRecord } from '../../lib/read-result';

/**
 * Reducers that apply the stream events of a run to the parts of its answer. All updates are immutable: a changed part
 * is a new object, while unchanged parts and an unchanged list keep their identity, so that memoized components render
 * only what has changed.
 */

/** Limit of a command's live output; the oldest characters are dropped. */
export const MAX_LIVE_CHARS = 65_536;

interface ToolCallEvent {
  callId: string;
  name: string;
  /** JSON text. */
  args: string;
  /** "preparing" while the model is still writing the arguments. */
  status?: 'preparing' | 'calling';
}

interface ToolResultEvent {
  /** Without one, the latest call that is still running is meant. */
  callId?: string;
  result: string;
  isError?: boolean;
}

/** Side effects of a tool's result: panels to open or refresh, a new title. */
export interface ToolResultEffects {
  refreshCanvas: boolean;
  refreshFilePreview: boolean;
  openCanvas?: { identifier: string; conversationId: string };
  /** A path. */
  openFilePreview?: string;
  updateTitle?: string;
}

export function applyToolCall(
  parts: MessagePart[],
  { callId, name, args, status = 'calling' }: ToolCallEvent,
  startedAt = Date.now(),
): MessagePart[] {
  const prepared = findCall(parts, (call) => call.callId === callId && call.status === 'preparing');
  // A duplicate: the event is repeated with every chunk of a file.
  if (prepared?.args === args && prepared.status === status) return parts;
  if (prepared) return replace(parts, prepared, { ...prepared, args, status });

  const call: ToolCallPart = { type: 'tool_call', name, args, callId, hil: name === 'ask_user', status };
  if (name === 'bash') call.startedAt = startedAt;
  const last = parts.at(-1);
  return [...(last?.type === 'text' && last.text === '' ? parts.slice(0, -1) : parts), call];
}

export function applyToolResult(
  parts: MessagePart[],
  { callId, result, isError = false }: ToolResultEvent,
  conversationId: string,
): { parts: MessagePart[]; effects: ToolResultEffects } {
  const call =
    callId === undefined
      ? findCall(parts.toReversed(), ({ status }) => status === 'calling')
      : findCall(parts, (other) => other.callId === callId && isUnfinished(other));
  if (!call) return { parts, effects: NO_EFFECTS };

  const goesOn = !isError && call.name === 'bash' && isBackgroundedResult(result);
  const answered: ToolCallPart = goesOn
    ? { ...call, result, status: 'calling' }
    : { ...call, result, status: isError ? 'error' : 'done', liveOutput: undefined, liveError: undefined };
  return {
    parts: replace(parts, call, answered),
    effects: isError ? NO_EFFECTS : effectsOf(call.name, result, conversationId),
  };
}

const isUnfinished = ({ status }: ToolCallPart): boolean => status === 'calling' || status === 'preparing';

const NO_EFFECTS: ToolResultEffects = { refreshCanvas: false, refreshFilePreview: false };

function effectsOf(tool: string, result: string, conversationId: string): ToolResultEffects {
  const answer = parseRecord(result) ?? {};
  switch (tool) {
    case 'create_canvas': {
      const identifier = textOr(answer.identifier, '');
      return identifier ? { ...NO_EFFECTS, openCanvas: { identifier, conversationId } } : NO_EFFECTS;
    }
    case 'update_canvas':
      return { ...NO_EFFECTS, refreshCanvas: true };
    case 'write_file':
    case 'edit_file': {
      const path = textOr(answer.path, '');
      return path ? { ...NO_EFFECTS, refreshFilePreview: true, openFilePreview: path } : NO_EFFECTS;
    }
    case 'set_session_title': {
      const title = answer.success ? textOr(answer.title, '') : '';
      return title ? { ...NO_EFFECTS, updateTitle: title } : NO_EFFECTS;
    }
    default:
      return NO_EFFECTS;
  }
}

/** True for a background command: it still runs after its tool call has returned, until `applyTaskCompleted`. */
export const isBackgroundedResult = (result: string): boolean => parseRecord(result)?.backgrounded === true;

export function applyBashOutput(
  parts: MessagePart[],
  { callId, data, stream }: BashOutputChunk,
): MessagePart[] {
  const call = findCall(parts, (other) => other.callId === callId && other.status === 'calling');
  if (!call) return parts;
  const tail = stream === 'stdout' ? 'liveOutput' : 'liveError';
  const output = applyCarriageReturns((call[tail] ?? '') + data);
  return replace(parts, call, { ...call, [tail]: endOf(output, MAX_LIVE_CHARS) });
}

export function applyTaskCompleted(
  parts: MessagePart[],
  { taskId, toolCallId, status, exitCode, output }: TaskCompletedPayload,
): MessagePart[] {
  const call = findCall(parts, ({ name, callId }) => name === 'bash' && callId === toolCallId);
  if (!call) return parts;
  return replace(parts, call, {
    ...call,
    status: status === 'completed' ? 'done' : 'error',
    result: JSON.stringify({ taskId, status, exitCode, backgrounded: true, output }),
    liveOutput: undefined,
    liveError: undefined,
  });
}

/** For a background command that outlives the run that started it. */
export function applyTaskCompletedToMessages(
  messages: ChatMessage[],
  event: TaskCompletedPayload,
): ChatMessage[] {
  return changeAnswers(messages, (parts) => applyTaskCompleted(parts, event));
}

/** Changes the parts of all answers; unchanged messages keep their identity. */
export function changeAnswers(
  messages: ChatMessage[],
  change: (parts: MessagePart[]) => MessagePart[],
): ChatMessage[] {
  const changed = messages.map((message) => {
    const parts = message.role === 'assistant' ? change(message.parts) : message.parts;
    return parts === message.parts ? message : { ...message, parts };
  });
  return changed.every((message, index) => message === messages[index]) ? messages : changed;
}

export function applyStreamError(
  parts: MessagePart[],
  { category, message, hint, raw }: ClassifiedAIError,
): MessagePart[] {
  const stopped = parts.map((part) =>
    part.type === 'tool_call' && part.status === 'calling'
      ? { ...part, status: 'error' as const, result: part.result || message }
      : part,
  );
  return [...stopped, { type: 'error', text: message, hint, category, raw }];
}

export function applyEmptyStreamError(parts: MessagePart[]): MessagePart[] {
  if (parts.some(({ type }) => type === 'error')) return parts;
  return applyStreamError(parts, {
    category: 'unknown',
    message: FAILURES.emptyRun.text,
    hint: '',
    raw: textOf(FAILURES.emptyStream),
  });
}

function findCall(parts: MessagePart[], matches: (call: ToolCallPart) => boolean): ToolCallPart | undefined {
  return parts.find((part): part is ToolCallPart => part.type === 'tool_call' && matches(part));
}

const replace = (parts: MessagePart[], old: MessagePart, changed: MessagePart): MessagePart[] =>
  parts.with(parts.indexOf(old), changed);
