/*
 * Picks the unanswered ask_user calls out of the sub-agent store and renders each as a tool call
 * whose answer goes to the parent.
 */
import { useShallow } from 'zustand/react/shallow';

import type { HilAnswer, MessagePart, ToolCallPart } from '../../../../../../shared/types/messages';
import { useSubagentStream } from '../../../../hooks/chat/useSubagentStream';
import { ToolCall } from '../../tools/ToolCall';

const isOpenQuestion = (part: MessagePart): part is ToolCallPart =>
  part.type === 'tool_call' && part.name === 'ask_user' && part.status === 'calling';

interface SubagentQuestionsProps {
  onAnswer: (callId: string, answer: HilAnswer) => Promise<void>;
}

/** Open questions of running sub-agents. Their messages are not part of the conversation, so it would not show them. */
export function SubagentQuestions({ onAnswer }: SubagentQuestionsProps) {
  // The selector builds a new array on every run. useShallow returns the previous one while it
  // holds the same parts; without it, zustand would see a change each time.
  const questions = useSubagentStream(
    useShallow(({ subagents }) =>
      [...subagents.values()]
        .filter(({ status }) => status === 'running')
        .flatMap(({ parts }) => parts.filter(isOpenQuestion)),
    ),
  );
  return questions.map((part) => <ToolCall key={part.callId} part={part} onHilSubmit={onAnswer} />);
}
