/**
 * Models behind OpenAI-compatible endpoints.
 *
 *   for await (const event of streamChat(model, { systemPrompt, messages, tools }, { apiKey, signal })) {
 *     if (event.type === 'text_delta') show(event.delta);
 *     if (event.type === 'done') keep(event.message); // whole, failed or stopped: see its `stopReason`
 *   }
 *
 *   const text = textOfMessage(await completeChat(model, { messages }, { apiKey })); // throws when there is no answer
 *
 * Any history may be passed on as it was stored; what an endpoint would reject in it is repaired before it is sent.
 */
export { emptyAnswer, type AnswerDelta } from './answer';
export { parseArguments } from './arguments';
export { checkedKey, completeChat, streamChat, type AnswerEvent, type CallOptions } from './chat';
export { isUnreachable } from './connection';
export {
  isToolCall,
  NO_USAGE,
  textOfMessage,
  type AssistantMessage,
  type ImageBlock,
  type Message,
  type StopReason,
  type TextBlock,
  type ThinkingBlock,
  type ToolCallBlock,
  type ToolResultMessage,
  type Usage,
  type UserMessage,
} from './messages';
export type { ModelContext, ModelRecord, ToolDeclaration } from './model';
export { STOPPED } from './history';
export { findLeftOut } from './request';
