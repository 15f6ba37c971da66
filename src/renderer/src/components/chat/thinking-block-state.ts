/** A late picture of the message can make a finished thought its last part again: what has ended stays ended. */
export const isThinkingPartActivelyStreaming = (isStreaming: boolean, hasCompleted: boolean): boolean =>
  isStreaming && !hasCompleted;
