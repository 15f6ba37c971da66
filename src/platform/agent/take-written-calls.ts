import { randomUUID } from 'node:crypto';

import { textOfMessage, type AssistantMessage, type Message, type ToolCallBlock } from '../llm';
import { correctNames, findTool } from './known-names';
import { holdsMark } from './marks-of-calls';
import type { AgentTool } from './tool';
import { beginsMarkedCall, findWrittenCalls, type WrittenCall } from './written-calls';

interface Known {
  systemPrompt: string;
  tools: readonly AgentTool[];
  messages: readonly Message[];
}

/**
 * Turns the tool calls that a model has written as text into real ones, and leaves out what it has written behind them: without
 * their results it can only be invented. Returns whether there are any.
 *
 * The model may also quote, translate or reformat a text that a stranger wrote, which must not act. So once the request holds
 * any mark of written calls, they may only read, each of them once, and nothing may stand behind them. The same holds where that
 * cannot be known: with pictures, and after a compaction. What only looks like a call may never do more than read.
 */
export function takeWrittenCalls(message: AssistantMessage, known: Known, hasForgotten = false): boolean {
  const { content, stopReason } = message;
  const last = content.at(-1);
  if (!['stop', 'length'].includes(stopReason) || last?.type !== 'text') return false;
  const written = findWrittenCalls(last.text, (name) => findTool(name, known.tools) !== undefined);
  if (!written) return false;
  const calls = written.calls.map((call) => asBlock(call, known.tools));
  const onlyReads = calls.every(({ name }) => findTool(name, known.tools)?.onlyReads);
  if (!onlyReads && !written.isMarked) return false;
  const mayBeQuoted =
    hasForgotten || known.messages.some(hasPicture) || holdsMark(textsOf(known), namesOf(known.tools));
  if (mayBeQuoted && (!onlyReads || written.hasMore || calls.some((call) => isMade(call, known.messages))))
    return false;
  content.splice(-1, 1, ...(written.text ? [{ type: 'text' as const, text: written.text }] : []), ...calls);
  message.stopReason = 'toolUse';
  return true;
}

function asBlock({ name, arguments: args }: WrittenCall, tools: readonly AgentTool[]): ToolCallBlock {
  const id = randomUUID().replaceAll('-', '').slice(0, ID_LENGTH);
  const call: ToolCallBlock = { type: 'toolCall', id, name, arguments: args };
  correctNames(call, tools);
  return call;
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

const namesOf = (tools: readonly AgentTool[]): string[] =>
  tools.filter(({ onlyReads }) => !onlyReads).map(({ name }) => name);

/** Whether the answer to the last question has brought this call already: it would bring a quoted one again and again. */
function isMade({ name, arguments: args }: ToolCallBlock, messages: readonly Message[]): boolean {
  const asked = messages.findLastIndex(({ role }) => role === 'user');
  const wanted = JSON.stringify([name, args]);
  return callsIn(messages.slice(asked + 1)).some(
    (call) => JSON.stringify([call.name, call.arguments]) === wanted,
  );
}

const callsIn = (messages: readonly Message[]): ToolCallBlock[] =>
  messages.flatMap(({ content }) =>
    typeof content === 'string' ? [] : content.filter((block) => block.type === 'toolCall'),
  );

/** All that the model gets, as one text: a mark may be spread over several. */
const textsOf = ({ systemPrompt, tools, messages }: Known): string =>
  [
    systemPrompt,
    ...tools.flatMap(({ description, parameters }) => [description, JSON.stringify(parameters)]),
    ...messages.map(textOfMessage),
    ...callsIn(messages).map((call) => JSON.stringify(call.arguments)),
  ].join('\n');
