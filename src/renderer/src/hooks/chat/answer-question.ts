import type { HilAnswer } from '../../../../shared/types/messages';
import { createLogger } from '../../lib/logger';
import { keepDraft } from '../../services/drafts';
import { showAnswer } from './session-events';

const logger = createLogger('answer-question');

/**
 * Sends the person's answer to the agent that waits for it; false when none waits any more. Calls `onSkillChosen` when the
 * answer names a skill.
 */
export async function answerQuestion(
  callId: string,
  answer: HilAnswer,
  onSkillChosen: (id: string) => void,
): Promise<boolean> {
  try {
    if (!(await window.api.sendAIHilResponse(callId, answer)))
      throw new Error('Nobody waits for this answer');
  } catch (error) {
    logger.error('failed to submit HIL response:', error);
    return false;
  }
  showAnswer(callId, JSON.stringify({ answer }));
  keepDraft(`answer:${callId}`, undefined);

  const skills = await window.api.skillList().catch(() => []);
  const chosen = [answer].flat().find((value) => skills.some(({ id }) => id === value));
  if (chosen) onSkillChosen(chosen);
  return true;
}
