import { useCallback, useEffect, useRef, useState } from 'react';

import type { Goal, GoalAction, GoalBudget } from '../../../../../../shared/types/goals';
import { getShownId } from '../../../../hooks/chat/open-conversations';

/** The goal of the conversation on screen, which the agent changes as well as the person. */
export function useGoal(conversationId: string | null) {
  const [known, setKnown] = useState<{ conversationId: string; goal: Goal | null }>();
  const goal = known && known.conversationId === conversationId ? known.goal : null;

  const show = useCallback((id: string, latest: Goal | null) => {
    if (id === getShownId()) setKnown({ conversationId: id, goal: latest });
  }, []);
  const lastAsked = useRef(0);
  const lastAnswered = useRef(0);
  /**
   * Avoids a race condition: a slow response must not replace that of a later request, because the goal may have been
   * paused or cleared in between.
   */
  const showAnswer = useCallback(
    async (id: string, answer: Promise<Goal | null>) => {
      const question = ++lastAsked.current;
      const latest = await answer;
      if (question > lastAnswered.current) {
        lastAnswered.current = question;
        show(id, latest);
      }
      return latest;
    },
    [show],
  );
  const read = useCallback(
    (id: string) => {
      const stored = window.api.goalGet(id).catch(() => null);
      void showAnswer(id, stored);
    },
    [showAnswer],
  );

  useEffect(() => {
    if (conversationId !== null) read(conversationId);
  }, [conversationId, read]);

  const goalId = goal?.id;
  useEffect(
    () =>
      window.api.onGoalUpdated(({ sessionId = conversationId, ...pushed }) => {
        if (sessionId === null || sessionId !== conversationId) return;
        if (pushed.id === goalId) show(sessionId, pushed);
        else read(sessionId); // a new goal, or one that has been replaced in the meantime
      }),
    [conversationId, goalId, read, show],
  );

  return {
    goal,
    setGoalAction: async (description: string, budget?: GoalBudget): Promise<Goal | null> =>
      conversationId === null
        ? null
        : showAnswer(conversationId, window.api.goalSet(conversationId, description, budget)),
    controlGoal: async (action: GoalAction): Promise<void> => {
      if (conversationId === null) return;
      await showAnswer(conversationId, window.api.goalUpdate(conversationId, action));
    },
  };
}
