import type { ImageBlock, TextBlock, ToolDeclaration } from '../llm';

/** A tool as the agent calls it. `Params` is what its JSON schema `parameters` describes. */
export interface AgentTool<Params = Record<string, unknown>> extends ToolDeclaration {
  /** A short title for people. */
  label: string;
  /** JSON schema for validating calls, for a tool that accepts more than `parameters` tells the model. */
  accepts?: object;
  /**
   * Refuses arguments that its schema does not name. Not for the tools of other programs, whose schemas may leave some out.
   */
  isStrict?: boolean;
  /**
   * Runs the tool in parallel with other calls of the same answer. Only for a tool that changes nothing they could
   * depend on. All other calls run sequentially: after those before them, and before those after them.
   */
  parallel?: boolean;
  /**
   * Whether a call may be made unasked although it was only written as text: it reads, or changes a note with backups. `question`
   * is the newest message of the person, who may have forwarded it from somebody else. Without this, every such call needs consent.
   */
  isHarmless?(params: Params, question: string): boolean | Promise<boolean>;
  /** Its result needs no answer when the model has said something with the call, as with the title of the conversation. */
  isAside?: boolean;
  /** The folder in which a call would work, for the person who has to approve it. */
  folderOf?(params: Params): string;
  /** A copy for another agent, for a tool that keeps state, such as the working directory of a shell. */
  fork?(): AgentTool<Params>;
  /**
   * Returns what the model reads; a thrown error becomes a failed result with its message. The abort signal belongs to
   * this call alone; it fires when the agent is aborted or the tools time out.
   */
  execute(
    toolCallId: string,
    params: Params,
    signal?: AbortSignal,
    answer?: CallingAnswer,
  ): Promise<AgentToolResult>;
}

/** The answer of the model that holds a call: one object for all of its calls, which were composed at the same time. */
export interface CallingAnswer {
  /** They share the room for their results. */
  callCount: number;
  /** At least one of them was written as text, and may come from what somebody else wrote. */
  isWritten?: boolean;
}

export interface AgentToolResult {
  content: (TextBlock | ImageBlock)[];
  /** Kept with the result, never shown to the model. */
  details?: unknown;
}
