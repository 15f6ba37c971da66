import type { ImageBlock, TextBlock, ToolDeclaration } from '../llm';

/** A tool as the agent calls it. `Params` is what its JSON schema `parameters` describes. */
export interface AgentTool<Params = Record<string, unknown>> extends ToolDeclaration {
  /** A short title for people. */
  label: string;
  /** The schema by which calls are measured, where a tool can do with less than `parameters` asks of the model. */
  accepts?: object;
  /**
   * Set for a tool that changes nothing the other calls of the same answer could depend on: it may run beside them.
   * Every other call waits for those before it and holds up those after it.
   */
  sideBySide?: boolean;
  /**
   * Answers what the model reads; a throw becomes a failed result with its message. The signal belongs to this call
   * alone; it fires when the agent is stopped or the time for tools is over.
   */
  execute(toolCallId: string, params: Params, signal?: AbortSignal): Promise<AgentToolResult>;
}

export interface AgentToolResult {
  content: (TextBlock | ImageBlock)[];
  /** Kept with the result, never shown to the model. */
  details?: unknown;
}
