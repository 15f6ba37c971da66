import {
  emptyAnswer,
  textOfMessage,
  type AssistantMessage,
  type Message,
  type ModelRecord,
  type ToolDeclaration,
} from '../llm';
import type { AgentTool } from './tool';

/** Without a word or a call. Thoughts alone are no answer. */
export const isSilent = (message: AssistantMessage): boolean =>
  message.stopReason === 'stop' && textOfMessage(message).trim() === '';

/** Whether the last message is the result of a tool to which the model has to say something. */
export function isAnswerDue(
  messages: readonly Message[],
  tools: readonly (ToolDeclaration & Pick<AgentTool, 'isAside'>)[],
): boolean {
  const last = messages.findLast((message) => message.role === 'assistant');
  if (messages.at(-1)?.role !== 'toolResult' || last?.role !== 'assistant') return false;
  const isAside = (name: string) => tools.find((tool) => tool.name === name)?.isAside ?? false;
  const calls = last.content.filter((block) => block.type === 'toolCall');
  return !textOfMessage(last).trim() || !calls.every(({ name }) => isAside(name));
}

/** Whether the model has said nothing to the results of its tools, not even when it was asked once more. */
export const endsSilently = (messages: readonly Message[]): boolean =>
  messages.slice(-2).every((message) => message.role === 'assistant' && isSilent(message));

/** Asks a model for the answer that it has not given. Only for one request: these are no words of the person. */
export const reminderOfSilence = (model: ModelRecord): Message[] => [
  { ...emptyAnswer(model), content: [{ type: 'text', text: '(no answer)' }] },
  {
    role: 'user',
    content: 'Your answer was empty. Go on with the work, or say what came of it.',
    timestamp: Date.now(),
  },
];
