import type { HilAnswer } from '../../../../shared/types/messages';
import { createLogger } from '../../lib/logger';
import { showAnswer } from './session-events';

const logger = createLogger('answer-question');

/**
 * Sends the person's answer to the agent that waits for it. If no run waits any more, the question stays unanswered.
 * Calls `onSkillChosen` when the answer names a skill.
 */
export async function answerQuestion(
  callId: string,
  answer: HilAnswer,
  onSkillChosen: (id: string) => void,
): Promise<void> {
  try {
    if (!(await window.api.sendAIHilResponse(callId, answer)))
      throw new Error('Nobody waits for this answer');
  } catch (error) {
    logger.error('failed to submit HIL response:', error);
    return;
  }
  showAnswer(callId, JSON.stringify({ answer }));

  const skills = await window.api.skillList().catch(() => []);
  const chosen = [answer].flat().find((value) => skills.some(({ id }) => id === value));
  if (chosen) onSkillChosen(chosen);
}
