export {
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
