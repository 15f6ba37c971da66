/**
 * A late snapshot of the message can make a finished reasoning part the last one again: once completed, it stays
 * completed.
 */
export const isThinkingPartActivelyStreaming = (isStreaming: boolean, hasCompleted: boolean): boolean =>
  isStreaming && !hasCompleted;
