/** How much of a command's output is kept while it runs. */
export const MAX_OUTPUT_BYTES = 40 * 1024;

/** What is left of it once that limit is passed: the end, where errors stand. */
export const TRUNCATED_TAIL_BYTES = 20 * 1024;

/** No limited answer that reaches the model is longer. */
export const MAX_RESULT_CHARS = 30_000;

/** A longer answer goes into a file, and the model gets a preview; a preview stays below the limit above. */
export const PERSIST_THRESHOLD_CHARS = 20_000;

export const PERSIST_PREVIEW_LINES = 30;
