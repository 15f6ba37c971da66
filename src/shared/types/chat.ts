import type { ChatMessage, HilAnswer, HilOption, HilQuestionType, ImageRef } from './messages';
import type { Language } from './settings';

/** Which model a call uses; a `ModelConfig` fits as well. */
export interface StreamChatConfig {
  providerId: string;
  /** The endpoint's own name of the model. */
  modelId: string;
  contextWindow?: number;
  supportsVision?: boolean;
}

/** "submitted": sent, and nothing has arrived yet. */
export type ChatStatus = 'ready' | 'submitted' | 'streaming' | 'error';

export interface ModelMessage {
  role: ChatMessage['role'];
  content: string;
}

export interface StreamChatContext {
  activeSkillId?: string;
  /** Vault-relative paths of attached notes. */
  docRefs?: string[];
  imageRefs?: ImageRef[];
  /** Absent or empty means every tool. */
  selectedTools?: string[];
  projectId?: string | null;
}

export interface StreamChatRequest {
  messages: ModelMessage[];
  config: StreamChatConfig;
  context?: StreamChatContext;
  sessionId?: string;
  /** The empty message that the window shows already; the run's snapshots carry its id. */
  assistantMessageId?: string;
}

export interface GenerateTextRequest {
  system?: string;
  prompt: string;
  config: StreamChatConfig;
}

export interface ConnectionTestResult {
  success: boolean;
  /** Milliseconds. */
  latency: number;
  response?: string;
  error?: string;
}

export interface ToolCatalogEntry {
  name: string;
  label: string;
  description: string;
  category: 'vault' | 'file' | 'web' | 'media' | 'agent' | 'canvas' | 'system' | 'skill';
  isAvailable: boolean;
}

/** A question of the agent; the fields after the ids are the tool's parameters as the model wrote them. */
export interface HilRequest {
  callId: string;
  /** The conversation whose agent asks. */
  conversationId?: string;
  type: HilQuestionType;
  title: string;
  description?: string;
  options?: HilOption[];
  allow_custom?: boolean;
  placeholder?: string;
  /** Set when the question is repeated to a page that has loaded since. Epoch milliseconds. */
  askedAt?: number;
}

export interface HilResponse {
  callId: string;
  answer?: HilAnswer;
}

export interface BashConfirmRequest {
  callId: string;
  /** The conversation whose agent asks. */
  conversationId?: string;
  command: string;
  /** It is the call of another tool, and no command. */
  isAction?: boolean;
  reason: string;
  /** The reason in each language. */
  translations?: Record<Language, string>;
  /** Where the command would run. */
  folder?: string;
  /** Set when the request is repeated to a page that has loaded since. Epoch milliseconds. */
  askedAt?: number;
}

export interface BashConfirmResponse {
  callId: string;
  approved: boolean;
}

export interface ProjectConfirmRequest {
  callId: string;
  /** The conversation whose agent asks. */
  conversationId?: string;
  /** Null takes the conversation out of its project. */
  project: string | null;
  reason: string;
}

export interface ProjectConfirmResponse {
  callId: string;
  confirmed: boolean;
  projectId?: string | null;
}

/** Sends the run back to an entry of the current session. */
export interface SteerRequest {
  entryId: string;
  reason: string;
}
