import { FAILURES } from '../../shared/failures';
import { isRecord, textOr } from '../../shared/values';
import { parseArguments } from './arguments';
import {
  isToolCall,
  textOfMessage,
  type AssistantMessage,
  type Message,
  type ToolResultMessage,
  type UserMessage,
} from './messages';
import { isAnswerOf, type ModelRecord } from './model';
import { withThinkTags } from './think-tags';
import { wireToolName } from './wire-tools';

export type WireMessage =
  | { role: 'system'; content: string }
  | { role: 'user'; content: string | WirePart[] }
  | {
      role: 'assistant';
      content: string | null;
      tool_calls?: WireToolCall[];
      reasoning_content?: string;
      reasoning_details?: unknown[];
    }
  | { role: 'tool'; tool_call_id: string; content: string };

type WirePart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

interface WireToolCall {
  id: string;
  type: 'function';
  function: { name: string; arguments: string };
  extra_content?: unknown;
}

/**
 * When `reasoning_content` is sent back with the tool calls that followed it. Some endpoints require what they sent,
 * some require it with every call, some reject it.
 */
export type ReasoningReturn = 'as received' | 'always' | 'never';

/** What goes back to a model of its own answers. */
interface Returned {
  reasoning: ReasoningReturn;
  /** Whether answers of a model of this name count as its own when they name no service, as older ones do. */
  ownsUnmarked: boolean;
}

const RETURNED: Returned = { reasoning: 'as received', ownsUnmarked: true };

/**
 * Converts a history to the request format and repairs what an abort, a crash or another model left in it: each tool
 * call is followed by exactly one result, ids are unique, no message is empty, questions and answers alternate. Endpoints
 * reject a history that breaks one of these rules, so a single bad message would make every later request of the
 * conversation fail.
 */
export function toWireMessages(
  messages: Message[],
  model: ModelRecord,
  returned: Returned = RETURNED,
): WireMessage[] {
  const wire: WireMessage[] = [];
  const results = resultsByAnswer(messages);
  const ids = new Set<string>();
  let asked: UserMessage[] = [];
  const endQuestion = () => {
    if (asked.length === 0) return;
    if (wire.at(-1)?.role === 'tool') wire.push({ role: 'assistant', content: STOPPED });
    wire.push({ role: 'user', content: userContent(asked, model) });
    asked = [];
  };
  const endUnanswered = () => {
    endQuestion();
    wire.push({ role: 'assistant', content: STOPPED });
  };
  for (const message of messages) {
    if (message.role === 'user') {
      if (asked.some(({ isPreface }) => !isPreface)) endUnanswered();
      asked.push(message);
    }
    if (message.role === 'assistant') {
      const answer = assistantTurn(message, results.get(message) ?? [], model, ids, returned);
      if (answer.length === 0) {
        // The order that was stopped may stand in the summary before it.
        if (asked.length > 0 && asked.every(({ isPreface }) => isPreface)) endUnanswered();
        continue;
      }
      endQuestion();
      if (wire.at(-1)?.role === 'assistant') wire.push({ role: 'user', content: GO_ON });
      wire.push(...answer);
    }
  }
  endQuestion();
  return wire;
}

/**
 * In place of an answer that was stopped or failed before its first word, and behind one that broke off. Without it, the model
 * would obey the order that the person has stopped.
 */
export const STOPPED = '(stopped)';
/** For a call without a result, as after a power cut. */
const INTERRUPTED = `${FAILURES.interruptedCall.text} What it had begun may have taken effect.`;
/** In place of the question between two answers of an agent that pursues a goal, because such questions are not stored. */
const GO_ON = '(go on)';

/** Matches tool results to the last answer before them, because some models restart their call ids in every answer. */
function resultsByAnswer(messages: Message[]): Map<AssistantMessage, ToolResultMessage[]> {
  const results = new Map<AssistantMessage, ToolResultMessage[]>();
  let current: ToolResultMessage[] = []; // results before the first answer have no call and are dropped
  for (const message of messages) {
    if (message.role === 'assistant') results.set(message, (current = []));
    if (message.role === 'toolResult') current.push(message);
  }
  return results;
}

/** Otherwise the question would look like the last line of the summary before it. */
const PREFACE_END = '---\n\n';

function userContent(messages: UserMessage[], model: ModelRecord): string | WirePart[] {
  const parts = messages.filter((message) => textOfMessage(message).trim());
  const text = parts
    .map((message, index) => (parts[index - 1]?.isPreface ? PREFACE_END : '') + textOfMessage(message))
    .join('\n\n');
  const images = messages
    .flatMap(({ content }) => (typeof content === 'string' ? [] : content))
    .filter((block) => block.type === 'image');
  if (images.length === 0 || !model.input.includes('image')) return text || '(empty message)';
  const pictures = images.map(({ data, mimeType }): WirePart => ({
    type: 'image_url',
    image_url: { url: `data:${mimeType};base64,${data}` },
  }));
  return text ? [{ type: 'text', text }, ...pictures] : pictures;
}

/** An answer with the results of its calls; an empty list for an answer that was aborted before its first word. */
function assistantTurn(
  message: AssistantMessage,
  results: ToolResultMessage[],
  model: ModelRecord,
  ids: Set<string>,
  { reasoning, ownsUnmarked }: Returned,
): WireMessage[] {
  const blocks = blocksOf(message.content);
  const said = blocks.map((block) => (block.type === 'text' ? textOr(block.text, '') : '')).join('');
  const calls = blocks.filter(isToolCall);
  if (calls.length === 0 && !said.trim()) return [];

  // Ids, reasoning and sealed data go back only to the model that sent them; another one may reject them.
  const own = isAnswerOf(model, message, ownsUnmarked);
  const tagged = blocks.filter(({ returnAs }) => own && returnAs === 'think tags');
  const text = withThinkTags(tagged.map(({ thinking }) => textOr(thinking, '')).join(''), said);
  const hasBrokenOff = message.stopReason === 'aborted' || message.stopReason === 'error';
  if (calls.length === 0) {
    return [{ role: 'assistant', content: hasBrokenOff ? `${text}\n\n${STOPPED}` : text }];
  }
  const unanswered = [...results];
  const toolCalls: WireToolCall[] = [];
  const answers: WireMessage[] = [];
  const details: unknown[] = [];
  for (const call of calls) {
    const storedId = textOr(call.id, textOr(call.toolCallId, ''));
    const sealed = own && isRecord(call.sealed) ? call.sealed : {};
    const ownId = own ? textOr(sealed.id, storedId) : '';
    const id = ownId && !ids.has(ownId) ? ownId : freshId(ids);
    ids.add(id);
    toolCalls.push({
      id,
      type: 'function',
      function: { name: wireToolName(textOr(call.name, '')), arguments: argumentsText(call) },
      extra_content: sealed.extra_content,
    });
    if (Array.isArray(sealed.reasoning_details)) details.push(...sealed.reasoning_details);
    const at = unanswered.findIndex((result) => result.toolCallId === storedId);
    const [result] = at < 0 ? [] : unanswered.splice(at, 1);
    const answer = result ? textOfMessage(result) : textOr(call.result, INTERRUPTED);
    answers.push({ role: 'tool', tool_call_id: id, content: answer.trim() ? answer : '(no output)' });
  }
  return [
    {
      role: 'assistant',
      content: text.trim() ? text : null,
      tool_calls: toolCalls,
      reasoning_content: reasoningOf(blocks, own, reasoning),
      reasoning_details: details.length > 0 ? details : undefined,
    },
    ...answers,
  ];
}

/** Stored answers come as text or with blocks of several shapes. */
function blocksOf(content: unknown): Record<string, unknown>[] {
  if (typeof content === 'string') return [{ type: 'text', text: content }];
  return Array.isArray(content) ? content.filter(isRecord) : [];
}

function argumentsText(call: Record<string, unknown>): string {
  const value = call.input ?? call.arguments ?? call.args;
  return JSON.stringify(parseArguments(typeof value === 'string' ? value : JSON.stringify(value)) ?? {});
}

function reasoningOf(
  blocks: Record<string, unknown>[],
  own: boolean,
  reasoning: ReasoningReturn,
): string | undefined {
  if (reasoning === 'never') return undefined;
  const wanted = blocks.filter(
    ({ type, returnAs }) =>
      type === 'thinking' && (reasoning === 'always' || (own && returnAs === 'reasoning_content')),
  );
  const text = wanted.map((block) => textOr(block.thinking, textOr(block.text, ''))).join('');
  return text || (reasoning === 'always' ? ' ' : undefined);
}

/**
 * A new tool call id of nine letters and digits, as the strictest endpoints require. It is not random: the next request
 * must contain the same ids to hit the endpoint's prompt cache.
 */
function freshId(ids: Set<string>): string {
  let number = ids.size;
  while (ids.has(idOf(number))) number += 1;
  return idOf(number);
}

const idOf = (number: number) => `call${String(number).padStart(5, '0')}`;
