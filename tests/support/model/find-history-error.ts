import { isRecord } from '../../../src/shared/values';

/**
 * Validates a history like the strictest real endpoints and returns the error, if there is one. Real endpoints reject the whole
 * request for it, and with that every later message of the conversation.
 */
export function findHistoryError(messages: unknown): string | undefined {
  if (!Array.isArray(messages) || messages.length === 0) return 'messages must not be empty';
  const awaited = new Set<unknown>();
  let last: unknown;
  for (const message of messages.filter(isRecord)) {
    const { role, content, tool_calls: calls, tool_call_id: answered } = message;
    if (role === last && role !== 'tool')
      return `after ${String(role)} comes ${String(role)}: roles must alternate`;
    if (role === 'user' && last === 'tool') return "Unexpected role 'user' after role 'tool'";
    last = role;
    if (role === 'tool') {
      if (!awaited.delete(answered)) return `no call precedes the tool result ${String(answered)}`;
      continue;
    }
    if (awaited.size > 0) return `the tool calls ${[...awaited].join(', ')} have no result`;
    const ids = Array.isArray(calls) ? calls.filter(isRecord).map(({ id }) => id) : [];
    if (!content && ids.length === 0) return `a message of the ${String(role)} is empty`;
    for (const id of ids) awaited.add(id);
  }
  return awaited.size > 0 ? 'the last tool calls have no result' : undefined;
}
