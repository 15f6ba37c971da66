import { randomUUID } from 'node:crypto';

import type { AssistantMessage, Message, ToolCallBlock } from '../llm';
import type { AgentOptions } from './agent';
import { correctNames, findTool } from './known-names';
import { holdsCall } from './marks-of-calls';
import type { AgentTool } from './tool';
import { beginsMarkedCall, findWrittenCalls, type WrittenCall, type WrittenCalls } from './written-calls';

interface Known {
  systemPrompt: string;
  tools: readonly AgentTool[];
  messages: readonly Message[];
}

/**
 * Turns the tool calls that a model has written as text into real ones, and leaves out what it has written behind them: without
 * their results it can only be invented. Returns whether there are any. One that is wrong becomes a call that fails, and the
 * model reads why.
 *
 * A model that has sent a call as one needs no written ones: its texts are texts, whatever they hold. Any other may also quote,
 * translate or correct a text that a stranger wrote, which must not act. So once the request holds anything that looks like a
 * written call, they may only read, each of them once, and nothing may stand behind them. Without a mark, a call may never do
 * more than read.
 *
 * An answer that is nothing but a call, which must not be made, becomes one that fails: the model reads why, and can say it.
 *
 * A call may also be made of something that looks like none: the model corrects it, or joins two halves. So whoever runs the
 * calls is told which were written.
 */
export async function takeWrittenCalls(
  message: AssistantMessage,
  { getForgotten, ...known }: Known & Pick<AgentOptions, 'getForgotten'>,
): Promise<boolean> {
  const { content, stopReason } = message;
  const last = content.at(-1);
  if (!['stop', 'length'].includes(stopReason) || last?.type !== 'text') return false;
  const written = findWrittenCalls(last.text, (name) => findTool(name, known.tools) !== undefined);
  if (!written && !holdsCall(last.text)) return false;
  const messages = [...((await getForgotten?.()) ?? []), ...known.messages];
  const mayBeQuoted = mayHoldCall(messages) || instructionsOf(known).some(holdsCall);
  const calls = written?.calls.map((call) => asBlock(call, known.tools)) ?? [];
  if (!written || sendsCalls(message, messages) || !isMeant(written, calls, known, mayBeQuoted)) {
    const isAlone = written?.isMarked && !written.text && !written.hasMore;
    if (!isAlone || calls.some((call) => isMade(call, known.messages))) {
      if (!mayBeQuoted) last.isOwn = true;
      return false;
    }
    for (const call of calls) call.isRefused = true;
  }
  const before = { ...last, text: written.text, ...(!mayBeQuoted && { isOwn: true as const }) };
  content.splice(-1, 1, ...(written.text ? [before] : []), ...calls);
  message.stopReason = 'toolUse';
  return true;
}

/** Whether the model of this answer has sent a tool call as one before. */
const sendsCalls = ({ provider, model, endpoint }: AssistantMessage, messages: readonly Message[]): boolean =>
  messages.some(
    (message) =>
      message.role === 'assistant' &&
      message.provider === provider &&
      message.model === model &&
      message.endpoint === endpoint &&
      callsIn([message]).some((call) => !isWritten(call)),
  );

function isMeant(
  { text, isMarked, hasMore }: WrittenCalls,
  calls: readonly ToolCallBlock[],
  { tools, messages }: Known,
  mayBeQuoted: boolean,
): boolean {
  const called = calls.map(({ name }) => findTool(name, tools));
  const onlyReads = called.every((tool) => tool?.onlyReads);
  if (mayBeQuoted) return onlyReads && !hasMore && !calls.some((call) => isMade(call, messages));
  const isWrong = called.includes(undefined) || calls.some(({ partialArgs }) => partialArgs !== undefined);
  const isExample = isWrong && text !== '' && hasMore;
  return onlyReads || (isMarked && !isExample);
}

function asBlock({ name, ...call }: WrittenCall, tools: readonly AgentTool[]): ToolCallBlock {
  const id = `${randomUUID().slice(0, 8)}f`;
  const block: ToolCallBlock = { type: 'toolCall', id, name, ...call };
  correctNames(block, tools);
  return block;
}

/**
 * Their ids tell written calls from sent ones, also in stored conversations. The chat templates of some models refuse any other
 * length, and some endpoints give ids of nine digits.
 */
export const isWritten = ({ id }: Pick<ToolCallBlock, 'id'>): boolean =>
  /^(?=\d*[a-f])[\da-f]{9}(?:-sub-|$)/.test(id);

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

/**
 * Whether a model that has read these messages may quote a written call that is not its own. What it has put into calls that it
 * wrote itself is its own.
 */
const mayHoldCall = (messages: readonly Message[]): boolean =>
  messages.some((message) => holdsCall(textOf(message))) ||
  callsIn(messages).some(
    (call) => call.isRefused || (!isWritten(call) && holdsCall(JSON.stringify(call.arguments))),
  );

const textOf = ({ content }: Message): string =>
  typeof content === 'string'
    ? content
    : content.map((block) => (block.type === 'text' && !block.isOwn ? block.text : '')).join('');

const instructionsOf = ({ systemPrompt, tools }: Known): string[] => [
  systemPrompt,
  ...tools.flatMap(({ description, parameters }) => [description, JSON.stringify(parameters)]),
];
