import { randomUUID } from 'node:crypto';

import { textOfMessage, type AssistantMessage, type Message } from '../llm';
import { findTool } from './known-names';
import type { AgentTool } from './tool';
import { findWrittenCalls } from './written-calls';

interface Known {
  systemPrompt: string;
  tools: readonly AgentTool[];
  messages: readonly Message[];
}

/**
 * Turns the tool calls that a model has written as text into real ones. Returns whether there are any. The text may also be
 * quoted from a note or a web page, which must not act, so nothing that the model has read may hold it. Where that cannot be
 * known, as with the text in a picture, and where only the form hints at a call, it is made if its tool only reads.
 */
export function takeWrittenCalls(message: AssistantMessage, known: Known, hasForgotten = false): boolean {
  const last = message.content.at(-1);
  if (message.stopReason !== 'stop' || last?.type !== 'text') return false;
  const written = findWrittenCalls(last.text);
  if (!written) return false;
  const isCertain = written.isMarked && !hasForgotten && !known.messages.some(hasPicture);
  for (const { name, source } of written.calls) {
    const tool = findTool(name, known.tools);
    if (!tool || !(isCertain || tool.onlyReads) || hasRead(source, known)) return false;
  }
  const calls = written.calls.map(({ name, arguments: args }) => ({
    type: 'toolCall' as const,
    id: `call_${randomUUID().replaceAll('-', '')}`,
    name,
    arguments: args,
  }));
  const text = written.text ? [{ type: 'text' as const, text: written.text }] : [];
  message.content.splice(-1, 1, ...text, ...calls);
  message.stopReason = 'toolUse';
  return true;
}

const hasPicture = ({ content }: Message): boolean =>
  typeof content !== 'string' && content.some(({ type }) => type === 'image');

function hasRead(text: string, { systemPrompt, tools, messages }: Known): boolean {
  const wanted = bare(text);
  const read = [systemPrompt, ...tools.map(({ description }) => description), ...messages.map(textOfMessage)];
  return read.some((one) => bare(one).includes(wanted));
}

/** The letters and digits alone: tool results are JSON, with other quotes and line ends, and a model may set other blanks. */
const bare = (text: string): string =>
  text
    .replace(/\\+u([\da-f]{4})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)))
    .replace(/\\+[bfnrt]/g, ' ')
    .replace(/[^\p{L}\p{N}]+/gu, '');
