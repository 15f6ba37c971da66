/** A message that begins with a line "/goal …" sets a goal; what follows that line goes to the model. */
interface ParsedGoalCommand {
  hasGoal: boolean;
  goalDescription?: string;
  remainingMessage: string;
}

export interface GoalResolution {
  shouldSetGoal: boolean;
  /** Absent for a bare "/goal": the model then works the goal out and sets it itself. */
  goalDescription?: string;
  /** What the model gets in place of the typed message. */
  messageForChat: string;
}

const FIND_A_GOAL = '请根据上下文确定目标并创建它';

export function parseGoalCommand(text: string): ParsedGoalCommand {
  const [firstLine = '', ...others] = text.trimStart().split('\n');
  const command = /^\/goal(?:[ \t]+(.*)|\s*)$/s.exec(firstLine);
  if (!command) return { hasGoal: false, remainingMessage: text };
  return {
    hasGoal: true,
    goalDescription: command[1]?.trim() || undefined,
    remainingMessage: others.join('\n').trim(),
  };
}

export function resolveGoalFromMessage(text: string): GoalResolution {
  const { hasGoal, goalDescription, remainingMessage } = parseGoalCommand(text);
  if (!hasGoal) return { shouldSetGoal: false, messageForChat: text };
  const messageForChat = remainingMessage || (goalDescription ? '' : FIND_A_GOAL);
  return { shouldSetGoal: true, goalDescription, messageForChat };
}

/** Replaces the text of the last user message by its text without the command. */
export function applyGoalResolutionToMessages<Message extends { role: string; content: string }>(
  messages: Message[],
  { shouldSetGoal, messageForChat }: GoalResolution,
): Message[] {
  const last = shouldSetGoal ? messages.findLast(({ role }) => role === 'user') : undefined;
  if (!last) return messages;
  return messages.map((message) => (message === last ? { ...message, content: messageForChat } : message));
}
