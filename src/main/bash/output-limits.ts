/** How much of a command's output is kept while it runs. */
export const MAX_OUTPUT_BYTES = 40 * 1024;

/** Output over that limit is truncated to its end, where errors usually are. */
export const TRUNCATED_TAIL_BYTES = 20 * 1024;

/** Hard limit for a tool result that the model gets. */
export const MAX_RESULT_CHARS = 30_000;

/** Longer results are written to a file, and the model gets a preview, which stays below the limit above. */
export const PERSIST_THRESHOLD_CHARS = 20_000;

export const PERSIST_PREVIEW_LINES = 30;
