import type { ChatMessage } from '../../../../shared/types/messages';

interface CoalescedReply {
  message: ChatMessage;
  /** Ids of the merged messages, in their order. */
  sourceIds: string[];
}

/** Merges consecutive assistant messages into one reply: the agent stores one message per turn. */
export function coalesceAssistantReplies(messages: ChatMessage[]): CoalescedReply[] {
  const runs: ChatMessage[][] = [];
  for (const message of messages) {
    const run = runs.at(-1);
    if (run && message.role === 'assistant' && run[0]?.role === 'assistant') run.push(message);
    else runs.push([message]);
  }
  return runs.map((run) => ({ message: merge(run), sourceIds: run.map(({ id }) => id) }));
}

/** Cache by the last message of each reply: an unchanged reply stays the same object, so that memo skips its render. */
const merged = new WeakMap<ChatMessage, { run: ChatMessage[]; message: ChatMessage }>();

function merge(run: ChatMessage[]): ChatMessage {
  const last = run.at(-1)!;
  if (run.length === 1) return last;
  const known = merged.get(last);
  if (known?.run.length === run.length && known.run.every((message, index) => message === run[index])) {
    return known.message;
  }
  const message = { ...last, parts: run.flatMap(({ parts }) => parts) };
  merged.set(last, { run, message });
  return message;
}
