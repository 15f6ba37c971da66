import { log } from '../logging/logger';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { getGoalSettings } from '../settings/config-store';
import { applyGoalResolutionToMessages, resolveGoalFromMessage } from './goal-command';
import { createGoalForSession, pauseGoal, showInWindow } from './goal-service';

/**
 * A message that begins with "/goal" sets the goal of its conversation; the model gets the rest of the text. While goals
 * are disabled, or when the goal cannot be set, the message stays as it was written.
 */
export async function obeyGoalCommand<Message extends { role: string; content: string }>(
  session: MarigroveSessionManager,
  messages: Message[],
  signal: AbortSignal,
): Promise<Message[]> {
  const question = messages.findLast(({ role }) => role === 'user')?.content ?? '';
  const resolution = resolveGoalFromMessage(question);
  const { shouldSetGoal, goalDescription } = resolution;
  if (!shouldSetGoal || !getGoalSettings().enabled) return messages;
  if (goalDescription) {
    try {
      const goal = await createGoalForSession(session.getSessionId(), goalDescription);
      if (!goal) return messages;
      showInWindow(goal, session.getSessionId());
      if (signal.aborted) pauseGoal(session.getSessionId()); // stopped when there was no goal to pause yet
    } catch (error) {
      log.scope('ai-service').warn('Failed to set goal from /goal command:', error);
      return messages;
    }
  }
  // A command alone is passed on as it was typed, because a model cannot answer an empty question.
  return resolution.messageForChat ? applyGoalResolutionToMessages(messages, resolution) : messages;
}
