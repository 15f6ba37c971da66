import type { MessagePart, ToolCallPart } from '../../../../../shared/types/messages';
import { parseRecord } from '../../../lib/read-result';

export type ToolCardStatus = 'calling' | 'done' | 'error';

export const isToolCallPart = (part: MessagePart): part is ToolCallPart => part.type === 'tool_call';

/** A part never changes, and reading a long result with each redraw would be felt. */
const known = new WeakMap<ToolCallPart, ToolCardStatus>();

export function getToolCardStatus(part: ToolCallPart): ToolCardStatus {
  const status = known.get(part) ?? findStatus(part);
  known.set(part, status);
  return status;
}

function findStatus({ result, status }: ToolCallPart): ToolCardStatus {
  if (isFailedToolResult(result)) return 'error';
  if (status === 'done' || status === 'error') return status;
  return result ? 'done' : 'calling'; // a command in the background has answered, although it is still running
}

/** Tools tell of a failure in their answer. A command that ends with another code than 0 has not failed by that alone. */
export function isFailedToolResult(result: string | undefined): boolean {
  const { success, error, stderr, code } = parseRecord(result) ?? {};
  return success === false || Boolean(error) || (typeof stderr === 'string' && stderr !== '' && code !== 0);
}
