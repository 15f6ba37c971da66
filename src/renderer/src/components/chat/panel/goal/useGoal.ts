import { useCallback, useEffect, useState } from 'react';

import type { Goal, GoalAction, GoalBudget } from '../../../../../../shared/types/goals';
import { getShownId } from '../../../../hooks/chat/open-conversations';

/** The goal of the conversation on screen, which the agent changes as well as the person. */
export function useGoal(conversationId: string | null) {
  const [known, setKnown] = useState<{ conversationId: string; goal: Goal | null }>();
  const goal = known && known.conversationId === conversationId ? known.goal : null;

  const show = useCallback((id: string, latest: Goal | null) => {
    if (id === getShownId()) setKnown({ conversationId: id, goal: latest });
  }, []);
  const read = useCallback(
    (id: string) => {
      const showGoal = (stored: Goal | null) => show(id, stored);
      window.api.goalGet(id).then(showGoal, () => showGoal(null));
    },
    [show],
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
        else read(sessionId); // a goal that is new here, or one that has been replaced meanwhile
      }),
    [conversationId, goalId, read, show],
  );

  return {
    goal,
    setGoalAction: async (description: string, budget?: GoalBudget): Promise<Goal | null> => {
      if (conversationId === null) return null;
      const created = await window.api.goalSet(conversationId, description, budget);
      show(conversationId, created);
      return created;
    },
    controlGoal: async (action: GoalAction): Promise<void> => {
      if (conversationId === null) return;
      show(conversationId, await window.api.goalUpdate(conversationId, action));
    },
  };
}
