import { FAILURES, errorOf, textOf } from '../../shared/failures';
import { SCHEDULED_JOBS_CHANGED } from '../../shared/internal-channels';
import { STUCK_RUN_MS, type ExecutionResult, type ScheduleJob } from '../../shared/types/schedule';
import { messageOf } from '../../shared/values';
import { waitAtMost } from '../../shared/wait-at-most';
import { answerUnattended } from '../ai/answer-unattended';
import { sendToMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { whenMcpServersStarted } from '../mcp/mcp-system';
import { memoryReady } from '../memory/memory-system';
import { chooseChatModel } from '../model/choose-model';
import { summariseFailure } from '../model/error-classification';
import { activeChatRuns } from '../sessions/active-chat-runs';
import { deleteConversation } from '../sessions/delete-conversation';
import { createConversation } from '../sessions/session-system';
import { whenNotesIndexed } from '../vault/open-index';

const logger = log.scope('schedule');

/** Without it the model asks for consent, as it has been told to, and tidies up nothing, night after night. */
const NOBODY_IS_THERE = `<system-reminder>
This is a scheduled task. Nobody can answer or agree. What the task asks for is agreed: do it in a way that can be undone, and report at the end.
</system-reminder>`;

/** Resolves when everything that the tools of a run need has started or failed. */
const whenToolsReady = () => Promise.allSettled([whenNotesIndexed(), memoryReady(), whenMcpServersStarted()]);

/**
 * Runs a job once, in a new conversation. Never rejects: a failure is part of the result. `onHold` is told when the run
 * cannot begin yet, because the tools are starting or there is no network, and when it can.
 */
export async function runJob(
  job: ScheduleJob,
  signal: AbortSignal,
  onHold: (isOnHold: boolean) => void = () => {},
): Promise<ExecutionResult> {
  const jobId = job.id;
  const startedAt = Date.now();
  logger.info('Executing job:', job.name, jobId);
  try {
    // A job that was missed overnight runs right after the start of the program.
    onHold(true);
    await waitAtMost({ limitMs: STUCK_RUN_MS, signal }, whenToolsReady(), 'The start of the tools');
    onHold(false);
    const outcome = await answer(job, signal, onHold);
    if (outcome === 'stopped' && !signal.aborted) {
      return { jobId, startedAt, finishedAt: Date.now(), success: false, error: FAILURES.jobStopped.text };
    }
    if (outcome === 'timed-out') {
      const now = Date.now();
      const error = textOf(FAILURES.jobTimedOut, { n: STUCK_RUN_MS / 1000 });
      return { jobId, startedAt: now, finishedAt: now, success: false, error };
    }
    logger.info(signal.aborted ? 'Job cut off:' : 'Job completed:', job.name);
    return { jobId, startedAt, finishedAt: Date.now(), success: true };
  } catch (error) {
    const message = messageOf(error);
    logger.error('Job failed:', job.name, message);
    return { jobId, startedAt, finishedAt: Date.now(), success: false, error: summariseFailure(error) };
  }
}

/** Lets the window load the jobs and their conversations again. */
const showRun = () => sendToMainWindow(SCHEDULED_JOBS_CHANGED);

async function answer(job: ScheduleJob, signal: AbortSignal, onHold: (isOnHold: boolean) => void) {
  const { id, name, prompt, modelId, skillIds = [] } = job;
  const session = await createConversation(name);
  const config = chooseChatModel(modelId);
  // The window names this model, and goes on with it: when the one of the job was deleted, another one is asked.
  session.appendSessionMeta({ scheduledJobId: id, lastModelId: config?.id });
  if (!config) throw errorOf(FAILURES.noJobModel);
  let isOnHold = false;
  const outcome = await answerUnattended({
    session,
    text: prompt,
    config,
    isSkillOffered: (skill) => skillIds.length === 0 || skillIds.includes(skill),
    obeysGoalCommands: true,
    extraContext: NOBODY_IS_THERE,
    timeLimitMs: STUCK_RUN_MS,
    onQuestionStored: async () => showRun(),
    onWaiting: (isWaiting) => {
      isOnHold = isWaiting && session.getMessageCount() <= 1;
      onHold(isOnHold);
      showRun();
    },
    signal,
  });
  const sessionId = session.getSessionId();
  const isAsked = activeChatRuns.isActive(sessionId) || activeChatRuns.hasQueuedMessage(sessionId);
  if (isOnHold && signal.aborted && !isAsked) {
    await deleteConversation(sessionId); // it holds the prompt alone
    showRun();
  }
  return outcome;
}
