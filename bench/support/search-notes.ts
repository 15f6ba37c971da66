import { findLines } from '../../src/main/ai-tools/search-threads';

const never = new AbortController().signal;

/** Every line of a vault that matches, as the agent's tool finds them, but without its limit. */
export const grep = (root: string, pattern: string, flags: string, signal: AbortSignal = never) =>
  findLines({ root, prefix: '' }, { pattern: new RegExp(pattern, flags), limit: Infinity }, signal);
