import { log } from '../logging/logger';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { applyGoalResolutionToMessages, resolveGoalFromMessage } from './goal-command';
import { createGoalForSession } from './goal-service';

/** A message that begins with "/goal" sets the goal of its conversation; the model gets the rest of the text. */
export async function obeyGoalCommand<Message extends { role: string; content: string }>(
  session: MarigroveSessionManager,
  messages: Message[],
): Promise<Message[]> {
  const question = messages.findLast(({ role }) => role === 'user')?.content ?? '';
  const resolution = resolveGoalFromMessage(question);
  const { shouldSetGoal, goalDescription } = resolution;
  if (shouldSetGoal && goalDescription) {
    await createGoalForSession(session.getSessionId(), goalDescription).catch((error: unknown) =>
      log.scope('ai-service').warn('Failed to set goal from /goal command:', error),
    );
  }
  return applyGoalResolutionToMessages(messages, resolution);
}
