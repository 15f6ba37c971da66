import { messageOf } from '../../shared/values';

/** Phrases in the error messages of endpoints, because there is no common error code for a context overflow. */
export const OVERFLOWS = [
  'context_window',
  'context window',
  'context_length',
  'context length',
  'context size', // local servers
  'context limit',
  'model_context_window_exceeded',
  'too many tokens',
  'prompt is too long',
  'maximum prompt length',
  'maximum number of tokens allowed',
  'exceeded model token limit',
  'range of input length should be',
  'input is too long',
];

/** Tells whether a model refused a request because the conversation no longer fits its window. */
export function isContextOverflowError(error: unknown): boolean {
  const text = messageOf(error).toLowerCase();
  return OVERFLOWS.some((words) => text.includes(words));
}

/** Tells whether a gateway refused a request for its size in bytes, which pictures reach as well as a long conversation. */
export const isRequestTooLarge = (error: unknown): boolean => /^\D*413\b/.test(messageOf(error));

const NAMED_WINDOWS = [
  /(?:length|size|limit|window) (?:is|of|:)\s*([\d,]+)/i, // "maximum context length is 8192 tokens"
  /(?:size|limit|length|window|allowed|exceeds [\w\s]+) \(([\d,]+)/i, // "the available context size (8192 tokens)"
  /> ([\d,]+) maximum/i, // "210000 tokens > 200000 maximum"
  /limit: ([\d,]+)/i, // "exceeded model token limit: 8192 (requested: 10000)"
  /should be \[\d+, ([\d,]+)\]/i, // "range of input length should be [1, 30720]"
];

/** No model for an agent has a smaller window: such a number is something else. */
const SMALLEST_WINDOW = 1000;

/** The context window that a refusal names, in tokens. */
export function contextWindowIn(refusal: string): number | undefined {
  if (!isContextOverflowError(refusal)) return undefined;
  return NAMED_WINDOWS.map((pattern) => Number(pattern.exec(refusal)?.[1]?.replaceAll(',', ''))).find(
    (tokens) => tokens >= SMALLEST_WINDOW,
  );
}
