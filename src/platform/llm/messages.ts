/** The messages of a conversation, as a model, the agent and the session files have them. */
export type Message = UserMessage | AssistantMessage | ToolResultMessage;

export interface UserMessage {
  role: 'user';
  content: string | (TextBlock | ImageBlock)[];
  /** No question of its own, but sent with the next one, like the summary of a compaction. */
  isPreface?: true;
  /** Milliseconds since the epoch, like every timestamp here. */
  timestamp: number;
}

export interface AssistantMessage {
  role: 'assistant';
  content: (TextBlock | ThinkingBlock | ToolCallBlock)[];
  /** The protocol, the provider tag and the id of the model that answered. */
  api: string;
  provider: string;
  model: string;
  /** Hash of the endpoint's address: several services may have a model of that name. Absent in older answers. */
  endpoint?: string;
  /** Absent when the endpoint reported none, as for an answer that was stopped. */
  usage?: Usage;
  stopReason: StopReason;
  /** Says what went wrong, for the stop reasons "error" and "aborted". */
  errorMessage?: string;
  timestamp: number;
}

export interface ToolResultMessage {
  role: 'toolResult';
  toolCallId: string;
  toolName: string;
  content: (TextBlock | ImageBlock)[];
  /** Whatever the tool wants to keep beside the text that the model reads. */
  details?: unknown;
  isError: boolean;
  timestamp: number;
}

export interface TextBlock {
  type: 'text';
  text: string;
  /** A note beside the result of a tool that no window shows. */
  isForModel?: true;
}

export interface ImageBlock {
  type: 'image';
  /** Base64. */
  data: string;
  mimeType: string;
}

export interface ThinkingBlock {
  type: 'thinking';
  thinking: string;
  /**
   * Set when the endpoint wants its reasoning back with the next request: in a field of its own, or in front of the
   * answer, between the tags in which it came.
   */
  returnAs?: 'reasoning_content' | 'think tags';
}

export interface ToolCallBlock {
  type: 'toolCall';
  id: string;
  name: string;
  arguments: Record<string, unknown>;
  /** The raw text of the arguments, while it arrives; it stays when it never became a JSON object. */
  partialArgs?: string;
  /** Data that the endpoint wants back unchanged with this call; `id` only when the call had to get another id here. */
  sealed?: { id?: string; extra_content?: unknown; reasoning_details?: unknown[] };
}

/** "length": the text was cut off at the most that one answer may hold. */
export type StopReason = 'stop' | 'toolUse' | 'length' | 'error' | 'aborted';

/** Token counts of one model call. */
export interface Usage {
  /** The whole prompt, including the tokens read from (`cacheRead`) and written to (`cacheWrite`) the prompt cache. */
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
  totalTokens: number;
  cost: { input: number; output: number; cacheRead: number; cacheWrite: number; total: number };
}

export const NO_USAGE: Usage = {
  input: 0,
  output: 0,
  cacheRead: 0,
  cacheWrite: 0,
  totalTokens: 0,
  cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0, total: 0 },
};

const CALL_TYPES = new Set<unknown>(['toolCall', 'tool_use', 'toolUse']);

/** Whether a stored content block is a tool call. Windows of earlier versions wrote other types, and the arguments as text. */
export const isToolCall = ({ type }: { type?: unknown }): boolean => CALL_TYPES.has(type);

/** The text of a message, or of a tool's answer, without its reasoning, calls and images. */
export function textOfMessage({ content }: Pick<Message, 'content'>): string {
  if (typeof content === 'string') return content;
  return content.map((block) => (block.type === 'text' ? block.text : '')).join('');
}
