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
