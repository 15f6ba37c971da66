import { type Message, textOfMessage } from '../../platform/llm';
import { estimateTokens } from '../../shared/tokens';
import { isRecord, textOr } from '../../shared/values';
import { maxTokensOf } from './token-cost';

export { estimateTokens };

/**
 * Token estimation without a tokenizer: counts characters in one pass, which is exact enough to decide when a
 * conversation needs a compaction.
 */
export const DEFAULT_CONTEXT_WINDOW = 128_000;
export const IMAGE_TOKEN_ESTIMATE = 1500;
/** JSON has more tokens per character than prose. */
export const JSON_CHARS_PER_TOKEN = 2;
export const SAFETY_MARGIN = 1.1;
export const CONTEXT_WINDOW_USAGE_CAP = 0.85;

/** A message of the agent or of a session file, where other programs may have stored any content. */
export interface MeasuredMessage {
  content?: unknown;
  /** Replaces the content in the summary message of a compaction. */
  summary?: string;
}

export const estimateJsonTokens = (json: string): number => Math.ceil(json.length / JSON_CHARS_PER_TOKEN);

export function estimateToolResultTokens(content: unknown): number {
  if (!Array.isArray(content)) return estimateContent(content);
  return sum(content, (item: unknown) => {
    if (!isRecord(item)) return estimateContent(item);
    if (item.type === 'image') return IMAGE_TOKEN_ESTIMATE;
    return item.type === 'text' ? estimateTokens(textOr(item.text, '')) : estimateTokens(jsonOf(item));
  });
}

export const estimateMessageTokens = ({ content }: MeasuredMessage): number =>
  Array.isArray(content) ? sum(content.filter(isRecord), estimateBlock) : estimateContent(content);

export const estimateMessagesTokens = (messages: readonly MeasuredMessage[]): number =>
  sum(messages, estimateMessageTokens);

interface SystemOverhead {
  systemPrompt?: string;
  tools?: readonly { name: string; label?: string; description: string; parameters: object }[];
}

/** Tokens of the next request. Exact up to the last answer where the endpoint has counted that, otherwise an estimate. */
export function countNextRequest({
  messages,
  ...overhead
}: SystemOverhead & { messages: readonly Message[] }): number {
  const answered = messages.findLastIndex(({ role }) => role === 'assistant');
  const answer = messages[answered];
  const usage = answer?.role === 'assistant' ? answer.usage : undefined;
  const counted = usage && (usage.totalTokens || usage.input);
  return counted
    ? counted + sum(messages.slice(answered + 1), sizeOf)
    : estimateSystemOverhead(overhead) + sum(messages, sizeOf);
}

/** Tool results are data more often than prose. */
const sizeOf = (message: Message): number =>
  message.role === 'toolResult' ? maxTokensOf(textOfMessage(message)) : estimateMessageTokens(message);

/** Tokens that every request needs besides its messages. */
export function estimateSystemOverhead({ systemPrompt = '', tools = [] }: SystemOverhead): number {
  const declarations = sum(tools, ({ name, label, description, parameters }) =>
    estimateJsonTokens(JSON.stringify({ name, label, description, parameters })),
  );
  return estimateTokens(systemPrompt) + declarations;
}

/** Rough estimate that the window shows after a conversation was opened or compacted. */
export const estimateContextMessagesTokens = (messages: readonly MeasuredMessage[]): number =>
  sum(messages, ({ content, summary }) => estimateContent(content ?? summary));

/**
 * The token count that triggers an automatic compaction. It is below the threshold from the settings and below the
 * context window, where that is known (0 otherwise).
 */
export function resolveTriggerLine({
  userThreshold,
  contextWindow,
}: {
  userThreshold: number;
  contextWindow: number;
}): number {
  const limit =
    contextWindow > 0 ? Math.min(userThreshold, contextWindow * CONTEXT_WINDOW_USAGE_CAP) : userThreshold;
  return Math.floor(limit / SAFETY_MARGIN);
}

function estimateBlock(block: Record<string, unknown>): number {
  switch (block.type) {
    case 'text':
      return estimateTokens(textOr(block.text, ''));
    case 'thinking':
    case 'reasoning':
      return estimateTokens(textOr(block.thinking, textOr(block.text, '')));
    case 'toolCall':
    case 'tool_use':
      return (
        estimateTokens(textOr(block.name, '')) +
        estimateJsonTokens(jsonOf(block.arguments ?? block.input ?? {}))
      );
    case 'toolResult':
    case 'tool_result':
      return estimateToolResultTokens(block.content);
    case 'image':
      return IMAGE_TOKEN_ESTIMATE;
    default:
      return estimateTokens(jsonOf(block));
  }
}

const estimateContent = (content: unknown): number =>
  estimateTokens(typeof content === 'string' ? content : jsonOf(content));

/** A missing value counts like an empty JSON string. */
const jsonOf = (value: unknown): string => JSON.stringify(value ?? '') ?? '';

const sum = <Item>(items: readonly Item[], measure: (item: Item) => number): number =>
  items.reduce((total, item) => total + measure(item), 0);
