import { randomUUID } from 'node:crypto';

import { textOfMessage, type AssistantMessage, type Message } from '../llm';
import { findTool } from './known-names';
import type { AgentTool } from './tool';
import { beginsMarkedCall, findWrittenCalls } from './written-calls';

interface Known {
  systemPrompt: string;
  tools: readonly AgentTool[];
  messages: readonly Message[];
}

/**
 * Turns the tool calls that a model has written as text into real ones. Returns whether there are any. The text may also be
 * quoted from a note or a web page, which must not act, so nothing that the model has read may hold it. Where that cannot be
 * known, as with the text in a picture, and where only the form hints at a call, it is made if its tool only reads. The same
 * holds for one that stands in an earlier answer, which may have quoted it from a note that is no longer shown.
 */
export function takeWrittenCalls(message: AssistantMessage, known: Known, hasForgotten = false): boolean {
  const last = message.content.at(-1);
  if (message.stopReason !== 'stop' || last?.type !== 'text') return false;
  const written = findWrittenCalls(last.text);
  if (!written) return false;
  const isCertain = written.isMarked && !hasForgotten && !known.messages.some(hasPicture);
  const answers = known.messages.filter(({ role }) => role === 'assistant').map(textOfMessage);
  for (const { name, source } of written.calls) {
    const tool = findTool(name, known.tools);
    if (!tool || stands(source, textsRead(known))) return false;
    if (!tool.onlyReads && (!isCertain || stands(source, answers))) return false;
  }
  const calls = written.calls.map(({ name, arguments: args }) => ({
    type: 'toolCall' as const,
    id: randomUUID().replaceAll('-', '').slice(0, ID_LENGTH),
    name,
    arguments: args,
  }));
  const text = written.text ? [{ type: 'text' as const, text: written.text }] : [];
  message.content.splice(-1, 1, ...text, ...calls);
  message.stopReason = 'toolUse';
  return true;
}

/** The chat templates of some models refuse any other. */
const ID_LENGTH = 9;

/**
 * Removes a call that was being written when the answer broke off. Nobody has seen it, and it is not made. `held` is the end of
 * the text that was held back. Returns whether there was one.
 */
export function removeBrokenCall({ content, stopReason }: AssistantMessage, held: string): boolean {
  const last = content.at(-1);
  const hasBrokenOff = stopReason === 'aborted' || stopReason === 'error';
  if (!hasBrokenOff || last?.type !== 'text' || !last.text.endsWith(held) || !beginsMarkedCall(held))
    return false;
  last.text = last.text.slice(0, -held.length).trimEnd();
  if (!last.text) content.pop();
  return true;
}

const hasPicture = ({ content }: Message): boolean =>
  typeof content !== 'string' && content.some(({ type }) => type === 'image');

const textsRead = ({ systemPrompt, tools, messages }: Known): string[] => [
  systemPrompt,
  ...tools.map(({ description }) => description),
  ...messages.filter(({ role }) => role !== 'assistant').map(textOfMessage),
];

function stands(text: string, texts: readonly string[]): boolean {
  const wanted = bare(text);
  return texts.some((one) => bare(one).includes(wanted));
}

/** The letters and digits alone: tool results are JSON, with other quotes and line ends, and a model may set other blanks. */
const bare = (text: string): string =>
  text
    .replace(/(?<!\\)\\+u([\da-f]{4})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)))
    .replace(/(?<!\\)\\+[bfnrt]/g, ' ')
    .replace(/[^\p{L}\p{N}]+/gu, '');
