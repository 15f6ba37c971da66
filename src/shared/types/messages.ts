/** A failed model call, with a message and a hint that the person can act on. */
export interface ClassifiedAIError {
  category: 'auth' | 'rate_limit' | 'context_overflow' | 'network' | 'config' | 'unknown';
  message: string;
  hint: string;
  /** The text that the category was read from. */
  raw: string;
}

export interface TextPart {
  type: 'text';
  text: string;
}

export interface ReasoningPart {
  type: 'reasoning';
  text: string;
}

export interface ToolCallPart {
  type: 'tool_call';
  name: string;
  /** JSON text. */
  args: string;
  callId: string;
  /** "preparing" and "calling" occur only while a run is going on. */
  status: 'preparing' | 'calling' | 'done' | 'error';
  result?: string;
  /** Marks a question that a person can answer. */
  hil?: boolean;
  /** The last three are known for shell commands only: epoch milliseconds, and the tails of both outputs. */
  startedAt?: number;
  liveOutput?: string;
  liveError?: string;
}

export interface ErrorPart {
  type: 'error';
  text: string;
  hint: string;
  category: ClassifiedAIError['category'];
  raw: string;
}

export interface ImagePart extends ImageRef {
  type: 'image';
}

/** No longer made; older conversations may hold it. */
export interface EChartsPart {
  type: 'echarts';
  /** JSON text of a chart option. */
  config: string;
}

/** No longer made either: a question is a tool call now. */
export interface HilPart {
  type: 'hil';
  callId: string;
  hilType: HilQuestionType;
  title: string;
  description?: string;
  options?: HilOption[];
  allowCustom?: boolean;
  placeholder?: string;
  status: 'pending' | 'answered';
  answer?: HilAnswer;
}

export type MessagePart =
  | TextPart
  | ReasoningPart
  | ToolCallPart
  | ErrorPart
  | ImagePart
  | EChartsPart
  | HilPart;

export interface ChatMessage {
  id: string;
  role: 'user' | 'assistant' | 'system';
  parts: MessagePart[];
  createdAt: number;
  /** Sent on the person's behalf and never drawn. */
  isMeta?: boolean;
  /** The end of a reply that is not complete: it was stopped, or the program ended. */
  hasBrokenOff?: boolean;
}

export interface ImageRef {
  /** Absolute. */
  path: string;
  mimeType: string;
}

export type HilQuestionType = 'single_choice' | 'multi_choice' | 'confirm' | 'text_input';

export interface HilOption {
  label: string;
  value: string;
  description?: string;
}

/** A list answers a question with several choices. */
export type HilAnswer = string | string[];
