import { splitAtClosingTag } from './closing-think-tag';
import type { MessagePart } from './types/messages';

/**
 * Adds streamed text to the parts of an answer. Whether an answer began with its reasoning may be known only when the tag
 * at the end of the reasoning arrives; the text so far is then separated.
 */
export function appendTextDelta(parts: MessagePart[], delta: string): MessagePart[] {
  const last = parts.at(-1);
  // Reasoning that comes again as text was none: its model has stopped to send tags around it.
  if (last?.type === 'reasoning' && last.text === delta) return parts.with(-1, { type: 'text', text: delta });
  const added = appendDelta(parts, 'text', delta);
  return delta.includes('>') ? separateReasoning(added) : added;
}

export const appendReasoningDelta = (parts: MessagePart[], delta: string): MessagePart[] =>
  appendDelta(parts, 'reasoning', delta);

function appendDelta(parts: MessagePart[], type: 'text' | 'reasoning', delta: string): MessagePart[] {
  const last = parts.at(-1);
  return last?.type === type
    ? parts.with(-1, { type, text: last.text + delta })
    : [...parts, { type, text: delta }];
}

function separateReasoning(parts: MessagePart[]): MessagePart[] {
  const last = parts.at(-1);
  const separated = last?.type === 'text' ? splitAtClosingTag(last.text) : undefined;
  if (!separated) return parts;
  const { thinking, text } = separated;
  return [...parts.slice(0, -1), { type: 'reasoning', text: thinking }, { type: 'text', text }];
}
