import { createHash } from 'node:crypto';

import type { AssistantMessage, Message } from './messages';

/** One model at an OpenAI-compatible endpoint. The key is no part of it: it goes along with each call. */
export interface ModelRecord {
  /** The model's name at the endpoint. */
  id: string;
  name: string;
  api: 'openai-completions';
  /** A tag of the caller's, noted on every answer. */
  provider: string;
  /** The address before "/chat/completions". */
  baseUrl: string;
  reasoning: boolean;
  /** Images are left out of the request unless they are named here. */
  input: ('text' | 'image')[];
  cost: { input: number; output: number; cacheRead: number; cacheWrite: number };
  contextWindow: number;
  /** The most tokens one answer may hold. */
  maxTokens: number;
}

/** What a model is told about a tool. */
export interface ToolDeclaration {
  name: string;
  description: string;
  /** A JSON schema of an object. */
  parameters: object;
  /** Left out before the others when an endpoint takes only so many tools. */
  isOptional?: boolean;
}

/** Everything a model sees of a conversation. */
export interface ModelContext {
  systemPrompt?: string;
  messages: Message[];
  tools?: ToolDeclaration[];
}

/** A short hash of the endpoint's address, which itself may hold a secret. */
export const endpointOf = ({ baseUrl }: ModelRecord): string =>
  createHash('sha256').update(baseUrl.trim().replace(/\/+$/, '')).digest('hex').slice(0, 8);

/** Whether an answer is from this model, and from this service. `ownsUnmarked` decides for one that names no service. */
export const isAnswerOf = (model: ModelRecord, answer: AssistantMessage, ownsUnmarked: boolean): boolean =>
  answer.model === model.id &&
  (answer.endpoint === undefined ? ownsUnmarked : answer.endpoint === endpointOf(model));
