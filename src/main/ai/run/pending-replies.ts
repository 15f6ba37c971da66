import type { BashConfirmResponse, HilResponse, ProjectConfirmResponse } from '../../../shared/types/chat';
import type { HilAnswer } from '../../../shared/types/messages';
import { findAskingConversation, type ProjectAnswer } from '../../ai-tools/set-project-tool';
import type { PendingAnswers } from '../../ipc/wait-for-answer';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { sessionStore } from '../../sessions/session-store';
import { getCurrentSession } from '../../sessions/session-system';
import { getVaultPath } from '../../vault/file-service';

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

/** A waiting call stores the project in its own conversation. Once it has given up, that is done here. */
export async function confirmProject({
  callId,
  confirmed,
  projectId,
}: ProjectConfirmResponse): Promise<boolean> {
  const take = windowReplies.pendingProjectConfirms.get(callId);
  if (take) take({ confirmed, projectId });
  else if (confirmed) (await findAskingSession(callId))?.appendSessionMeta({ projectId: projectId ?? null });
  return true;
}

/** The one on screen when it is not known who asked. */
async function findAskingSession(callId: string): Promise<MarigroveSessionManager | undefined> {
  const id = findAskingConversation(callId);
  const vaultPath = getVaultPath();
  return id && vaultPath ? sessionStore.getOrOpen(id, vaultPath) : getCurrentSession();
}
