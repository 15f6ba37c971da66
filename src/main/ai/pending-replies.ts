import type { BashConfirmResponse, HilResponse, ProjectConfirmResponse } from '../../shared/types/chat';
import type { HilAnswer } from '../../shared/types/messages';
import type { ProjectAnswer } from '../ai-tools/set-project-tool';
import type { PendingAnswers } from '../ai-tools/wait-for-answer';
import { getCurrentSession } from '../sessions/session-system';

/** The tool calls of a run that wait for a person. Each takes its own entry away once it has its answer. */
export interface PendingReplies {
  pendingHilResponses: PendingAnswers<HilAnswer | null>;
  pendingBashConfirms: PendingAnswers<boolean>;
  pendingProjectConfirms: PendingAnswers<ProjectAnswer>;
}

/** A run that nobody attends gets maps of its own: no reply ever reaches it, and its calls give up in time. */
export const createPendingReplies = (): PendingReplies => ({
  pendingHilResponses: new Map(),
  pendingBashConfirms: new Map(),
  pendingProjectConfirms: new Map(),
});

/** Those of the runs that a window started; its replies arrive here. */
export const windowReplies = createPendingReplies();

export function answerQuestion({ callId, answer }: HilResponse): boolean {
  const take = windowReplies.pendingHilResponses.get(callId);
  take?.(answer ?? null);
  return take !== undefined;
}

export function confirmCommand({ callId, approved }: BashConfirmResponse): boolean {
  windowReplies.pendingBashConfirms.get(callId)?.(approved);
  return true;
}

/** A waiting call stores the project in its own conversation. Once it has given up, the one on screen is meant. */
export function confirmProject({ callId, confirmed, projectId }: ProjectConfirmResponse): boolean {
  const take = windowReplies.pendingProjectConfirms.get(callId);
  if (take) take({ confirmed, projectId });
  else if (confirmed) getCurrentSession()?.appendSessionMeta({ projectId: projectId ?? null });
  return true;
}
