/** How much of a command's output is kept while it runs. */
export const MAX_OUTPUT_BYTES = 40 * 1024;

/** Output over that limit is truncated to its end, where errors usually are. */
export const TRUNCATED_TAIL_BYTES = 20 * 1024;
