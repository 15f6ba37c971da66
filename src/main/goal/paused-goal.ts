import { type Failure, FAILURES } from '../../shared/failures';
import type { Goal } from '../../shared/types/goals';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { getGoalSettings } from '../settings/config-store';

type Reason = Exclude<NonNullable<Goal['pausedReason']>, 'user'>;

/** Why a goal has paused before it was reached, for people and for the model. */
const UNFINISHED: Record<Reason, { failure: Failure; told: string }> = {
  judge_failed: { failure: FAILURES.goalUnjudged, told: 'nobody could judge how far it is' },
  turn_budget: { failure: FAILURES.goalOutOfTurns, told: 'it has used all its turns' },
  token_budget: { failure: FAILURES.goalOutOfTokens, told: 'it has used all its tokens' },
};

/** Undefined when a person has stopped it. Without a judge, one turn at a time is what the person wants. */
function findReason({ status, pausedReason = 'user' }: Partial<Goal> = {}): Reason | undefined {
  if (status !== 'paused' || pausedReason === 'user') return undefined;
  return pausedReason !== 'judge_failed' || getGoalSettings().judgeEnabled ? pausedReason : undefined;
}

/** Work that stopped half-way must not look finished. */
export function whyUnfinished(session: MarigroveSessionManager): Failure | undefined {
  const reason = findReason(session.getLastSessionMeta()?.goal);
  return reason && UNFINISHED[reason].failure;
}

/** For the context of a question: "Go on" would bring a single turn, and the model would not know why. */
export function describePausedGoal(session: MarigroveSessionManager): string | undefined {
  const goal = session.getLastSessionMeta()?.goal;
  const reason = findReason(goal);
  if (!goal || !reason || !getGoalSettings().enabled) return undefined;
  return `# pausedGoal
${goal.description}
This goal has paused, because ${UNFINISHED[reason].told}. When the user wants you to go on with it, first set it again with \`create_goal\`.`;
}
