/*
 * Lets the model ask after a command that runs in the background, either at once or after waiting
 * for it. Waiting means polling the status of the task object, which the background task manager
 * updates, until it is no longer running, the limit has passed or the signal is aborted. During
 * the wait the call is entered in the manager's waits, and an aborted wait also kills the command.
 */
import { setTimeout as delay } from 'node:timers/promises';

import { Type } from 'typebox';

import { endOf } from '../../shared/cut-text';
import { FAILURES, textOf } from '../../shared/failures';
import { startStopwatch } from '../../shared/stopwatch';
import { endsWithin } from '../../shared/wait-at-most';
import { backgroundTaskManager } from '../bash/background-tasks';
import { buildTruncatedOutput } from '../bash/command-output';
import { removeCwdMarkers } from '../bash/cwd-marker';
import type { TaskState } from '../bash/kept-tasks';
import { expectChanges } from '../vault/open-index';
import { defineTool } from './define-tool';

const POLL_INTERVAL_MS = 500;
const MIN_TIMEOUT_MS = 1000;
const DEFAULT_TIMEOUT_MS = 300_000;
const MAX_TIMEOUT_MS = 600_000;
const MAX_KILL_MS = 5000;
/**
 * Applies to block=false only; an answer after a wait is shortened by buildTruncatedOutput
 * instead.
 */
const PREVIEW_CHARS = 2000;

const DESCRIPTION = `Check the status and output of a background task started by the bash tool.
A bash command that takes longer than 120s is moved to the background and returns a task id (e.g. "bg-fadd92e8").
block=true (default) waits for completion and returns the output; block=false returns the current status at once.
timeout is the longest wait in ms (default 300000 = 5 min, max 600000 = 10 min).
This tool keeps the agent loop alive while long commands run.`;

export const checkTaskTool = defineTool({
  name: 'check_task',
  label: 'Check Background Task',
  description: DESCRIPTION,
  parameters: Type.Object({
    task_id: Type.String({ description: 'The background task id (e.g. "bg-fadd92e8")' }),
    block: Type.Optional(Type.Boolean({ default: true, description: 'Wait for completion (default true)' })),
    timeout: Type.Optional(
      Type.Number({
        default: DEFAULT_TIMEOUT_MS,
        description: 'Max wait time in ms (default 300000, max 600000)',
      }),
    ),
  }),
  parallel: true,
  isHarmless: () => true,
  async run({ task_id: taskId, block = true, timeout }, signal) {
    const task = await backgroundTaskManager.findTask(taskId);
    if (!task) {
      return {
        error: textOf(FAILURES.noTask, { id: taskId }),
      };
    }
    // These values are as old as this line, so they serve only the answer at once; makeResult
    // reads the task again after the wait.
    const { status, exitCode, elapsed, output } = task;
    if (!block) {
      const outputPreview = endOf(removeCwdMarkers(output.text), PREVIEW_CHARS);
      return { taskId, status, exitCode, elapsed: elapsed(), outputPreview };
    }
    // A timeout that is missing or 0 becomes 300000, 200 is raised to 1000, and 900000 is lowered
    // to 600000.
    const limit = Math.min(Math.max(timeout || DEFAULT_TIMEOUT_MS, MIN_TIMEOUT_MS), MAX_TIMEOUT_MS);
    // Kept in a variable, because the same object must be handed to delete after the wait.
    const wait = { taskId };
    backgroundTaskManager.waits.add(wait);
    const retrievalStatus = await waitForEnd(task, limit, signal);
    backgroundTaskManager.waits.delete(wait);
    // The person saw one command at work, and "Stop" beside it.
    if (retrievalStatus === 'aborted') backgroundTaskManager.kill(taskId);
    expectChanges(); // the command may have moved notes
    return makeResult(task, retrievalStatus);
  },
});

/**
 * "completed" says only that the task no longer runs; whether the command succeeded is told by
 * status and exitCode.
 */
type RetrievalStatus = 'completed' | 'timeout' | 'aborted';

async function waitForEnd(task: TaskState, limitMs: number, signal: AbortSignal): Promise<RetrievalStatus> {
  const waited = startStopwatch();
  while (task.status === 'running') {
    // Checked once per round, so a wait can last about one interval longer than the limit. A task
    // that has already ended never gets here, and counts as completed even with a short limit.
    if (waited() >= limitMs) return 'timeout';
    // An abort rejects the delay at once. The rejection is swallowed, so that the next line can
    // report it as a status instead of an exception.
    await delay(POLL_INTERVAL_MS, undefined, { signal }).catch(() => {});
    if (signal.aborted) return 'aborted';
  }
  await endsWithin(MAX_KILL_MS, task.settled); // a killed command needs a moment until it has ended
  return 'completed';
}

function makeResult(task: TaskState, retrievalStatus: RetrievalStatus): string {
  const { taskId, status, exitCode, command, elapsed, output } = task;
  const text = removeCwdMarkers(buildTruncatedOutput(output));
  const answer = {
    taskId,
    retrievalStatus,
    status,
    exitCode,
    command,
    elapsed: elapsed(),
    totalBytes: output.totalBytes,
    truncated: text,
    output: text,
  };
  return JSON.stringify(answer, null, 2);
}
