/** The result of a tool call during which the program was killed, for the model and in the window. */
export const INTERRUPTED_CALL = 'No result: the call was interrupted.';
