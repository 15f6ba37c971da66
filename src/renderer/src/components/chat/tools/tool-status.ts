import { describeFailure } from '../../../../../shared/describe-failure';
import type { MessagePart, ToolCallPart } from '../../../../../shared/types/messages';
import type { Language } from '../../../../../shared/types/settings';
import { parseRecord, shownText } from '../../../lib/read-result';

export type ToolCardStatus = 'calling' | 'done' | 'error';

export const isToolCallPart = (part: MessagePart): part is ToolCallPart => part.type === 'tool_call';

/** Cache of the status by part: parts are immutable, and parsing a long result with every render would be slow. */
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

/**
 * The exit code of a shell command that ended with another one than 0, or null when it was stopped. It is neither a failed
 * call nor a success.
 */
export function getErrorCode(result: string | undefined): number | null | undefined {
  const { exitCode, backgrounded, status } = parseRecord(result) ?? {};
  if (exitCode === null) return backgrounded || status ? undefined : null;
  return typeof exitCode === 'number' && exitCode !== 0 ? exitCode : undefined;
}

/** Tools report a failure in their result. A command's exit code other than 0 alone is no failure. */
export function isFailedToolResult(result: string | undefined): boolean {
  const { success, valid, error, stderr, code } = parseRecord(result) ?? {};
  return (
    success === false ||
    valid === false ||
    Boolean(error) ||
    (typeof stderr === 'string' && stderr !== '' && code !== 0)
  );
}

/** Why a call has failed, in words of this language; empty when its result gives no reason. */
export function sayFailedCall(result: string, language: Language): string {
  const fields = parseRecord(result); // of a call that was refused there is a sentence only
  const reason = fields ? shownText(fields.error) : result;
  return describeFailure(reason, language);
}
