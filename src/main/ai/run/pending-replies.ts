import type { BashConfirmResponse, HilResponse, ProjectConfirmResponse } from '../../../shared/types/chat';
import type { HilAnswer } from '../../../shared/types/messages';
import { findAskingConversation, type ProjectAnswer } from '../../ai-tools/set-project-tool';
import type { PendingAnswers } from '../../ipc/wait-for-answer';
import { openConversation } from '../../sessions/open-sessions';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { getCurrentSession } from '../../sessions/session-system';
import { getVaultPath } from '../../vault/current-vault';

/** Callbacks of the tool calls that wait for a reply of the person, by call id. Each call removes its own entry. */
interface PendingReplies {
  pendingHilResponses: PendingAnswers<HilAnswer | null>;
  pendingBashConfirms: PendingAnswers<boolean>;
  pendingProjectConfirms: PendingAnswers<ProjectAnswer>;
}

/** The pending replies of all runs that a window started. */
export const windowReplies = {
  pendingHilResponses: new Map<string, (answer: HilAnswer | null) => void>(),
  pendingBashConfirms: new Map<string, (isApproved: boolean) => void>(),
  pendingProjectConfirms: new Map<string, (answer: ProjectAnswer) => void>(),
} satisfies PendingReplies;

/** An unattended run: its questions get no answer, and what needs consent is refused. */
export const NOBODY: PendingReplies = {
  pendingHilResponses: null,
  pendingBashConfirms: null,
  pendingProjectConfirms: null,
};

export function answerQuestion({ callId, answer }: HilResponse): boolean {
  const take = windowReplies.pendingHilResponses.get(callId);
  take?.(answer ?? null);
  return take !== undefined;
}

export function confirmCommand({ callId, approved }: BashConfirmResponse): boolean {
  windowReplies.pendingBashConfirms.get(callId)?.(approved);
  return true;
}

/** A call that still waits stores the project itself. After its timeout, the project is stored here. */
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

/** The conversation of the tool call or, when it is unknown, the current one. */
async function findAskingSession(callId: string): Promise<MarigroveSessionManager | undefined> {
  const id = findAskingConversation(callId);
  const vaultPath = getVaultPath();
  return id && vaultPath ? openConversation(id, vaultPath) : getCurrentSession();
}
