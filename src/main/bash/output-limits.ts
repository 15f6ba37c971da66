/** How much of a command's output is kept, for the agent and for the file that it can read in parts. */
export const MAX_OUTPUT_BYTES = 1024 * 1024;

/** How much of a background command's output the window gets when it has ended. */
export const MAX_WINDOW_BYTES = 40 * 1024;
