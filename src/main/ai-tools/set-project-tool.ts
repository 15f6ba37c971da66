/*
 * Lets the agent propose a project for its conversation and leaves the decision to the person. A
 * call checks the vault and the project, sends a request through the window and waits for the
 * answer that belongs to its call id. A yes is stored in the session's metadata, and the model
 * then gets the beginning of the project's index. Calls that got no answer are noted in a map
 * shared by the whole module, so that a late answer can be traced to its conversation.
 */
import { Type } from 'typebox';

import type { EventSink } from '../../platform/desktop/types';
import { startOf } from '../../shared/cut-text';
import { FAILURES, errorOf, textOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { ProjectConfirmResponse } from '../../shared/types/chat';
import { type PendingAnswers, waitForAnswer } from '../ipc/wait-for-answer';
import { projectService } from '../projects/project-service';
import { getVaultPath } from '../vault/current-vault';
import { callingSession } from './calling-session';
import { defineTool } from './define-tool';

const ANSWER_TIMEOUT_MS = 30_000;
const SUMMARY_CHARS = 2000;
const INBOX = 'inbox';

const DESCRIPTION = `Associate the current conversation with a project, or change its project. A project is a subfolder of the vault's "1. Project/" folder. You are shown its index when that is called \`MOC.md\`. The user confirms the change.

When to use:
- The conversation clearly relates to a project of the vault
- The user refers to files or topics of a project
- The topic moves from one project to another

When NOT to use:
- General questions that are tied to no project
- Quick one-off tasks

Call with "inbox" (or null) to move the conversation back to the inbox.`;

const parameters = Type.Object({
  project: Type.String({
    description: 'Project folder name under "1. Project/", or "inbox" to remove the project association',
  }),
  reason: Type.String({
    default: '',
    description: 'Brief explanation of why this project is being set or changed',
  }),
});

export type ProjectAnswer = Pick<ProjectConfirmResponse, 'confirmed' | 'projectId'>;

/** Conversation ids of the calls that timed out, by call id: the person may still answer late. */
const unanswered = new Map<string, string>();
/**
 * Gives undefined for a call that is not in the map, but an empty string for an unanswered call
 * that had no session. A caller has to tell these two apart.
 */
export const findAskingConversation = (callId: string): string | undefined => unanswered.get(callId);

/** Moves the conversation to another project once the person agrees. */
export const createSetProjectTool = (
  window: EventSink,
  pendingProjectConfirms: PendingAnswers<ProjectAnswer>,
) =>
  defineTool({
    name: 'set_project',
    label: 'Set Project',
    description: DESCRIPTION,
    parameters,
    accepts: Type.Object({ ...parameters.properties, project: Type.Union([Type.String(), Type.Null()]) }),
    isHarmless: () => true, // it asks by itself
    async run({ project: wanted, reason }, signal, callId) {
      const vault = getVaultPath();
      if (!vault) return { error: FAILURES.noVaultPath.text };
      // From here on null stands for the inbox: both null and 'inbox' become null, while 'Garden'
      // stays 'Garden'.
      const project = (wanted ?? INBOX) === INBOX ? null : wanted;
      // Checked before asking, so the person is not shown a project that does not exist. The model
      // gets the existing names along with the error and can try again with one of them.
      if (project !== null && !projectService.projectExists(vault, project)) {
        return {
          error: textOf(FAILURES.noProject, { name: project }),
          availableProjects: projectService.listProjects(vault),
        };
      }
      if (!pendingProjectConfirms) throw errorOf(FAILURES.nobodyToAnswer);
      // A destroyed window cannot show the request, so the call ends here instead of waiting for
      // an answer.
      if (window.isDestroyed()) return { error: 'Window destroyed' };

      // Taken before the wait, so that the answer is applied to the conversation that asked.
      const session = callingSession();
      const conversationId = session?.getSessionId();
      const request = { callId, conversationId, project, reason };
      // The request carries the same call id under which the answer is awaited. That id links the
      // two when several requests are open.
      const answer = await waitForAnswer(pendingProjectConfirms, callId, {
        ask: () => window.send(IPC_CHANNELS.AI_PROJECT_CONFIRM_REQUEST, request),
        timeoutMs: ANSWER_TIMEOUT_MS,
        signal,
      });
      if (!answer) {
        // Silence changes nothing in the conversation. The model is told that the move is not
        // confirmed, and the conversation id is kept for a late answer.
        unanswered.set(callId, conversationId ?? '');
        return { confirmed: false, reason: '用户未响应' };
      }
      if (!answer.confirmed) return { confirmed: false, message: '用户拒绝切换 project' };

      // The person may have chosen another project than the model suggested.
      const chosen = answer.projectId || null;
      // An empty project id has become null by now, and that null is written as well: it is what
      // takes the conversation out of its project.
      session?.appendSessionMeta({ projectId: chosen });
      if (!chosen) {
        const message = 'Project removed, conversation moved to inbox';
        return { confirmed: true, project: chosen, message };
      }
      // Reads the index of the project that the person chose, which may differ from the one
      // checked above. Without an index mocSummary is undefined, otherwise it is cut to
      // SUMMARY_CHARS.
      const moc = projectService.readProjectMoc(vault, chosen);
      return {
        confirmed: true,
        project: chosen,
        message: `Project switched to "${chosen}"`,
        mocSummary: moc ? startOf(moc, SUMMARY_CHARS) : undefined,
      };
    },
  });
