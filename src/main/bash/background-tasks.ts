import type { EventSink } from '../../platform/desktop/types';
import { COMMAND_ENDED, type EndedCommand } from '../../shared/internal-channels';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { startStopwatch, type Stopwatch } from '../../shared/stopwatch';
import type { TaskCompletedPayload } from '../../shared/types/stream-events';
import { getMainWindow } from '../ipc/main-window';
import { getVaultPath } from '../vault/current-vault';
import { buildTruncatedOutput, type CommandOutput } from './command-output';
import { removeCwdMarkers } from './cwd-marker';
import { keepTask, readTask, type TaskState } from './kept-tasks';
import { MAX_WINDOW_BYTES } from './output-limits';
import { killProcessTree, type RunningCommand } from './running-command';

/** How long a completed task stays in memory. Its file is kept for longer. */
const COMPLETED_TASK_RETENTION_MS = 10 * 60_000;

interface RegisterOptions {
  /** The call that started the command; empty when none did. */
  toolCallId: string;
  /** As the model gave it. */
  command: string;
  running: RunningCommand;
  output: CommandOutput;
  /** Since the start of the command, not since the moment at which it moved to the background. */
  elapsed?: Stopwatch;
  /** Counted from the start as well. The command is killed then. */
  timeoutMs?: number;
}

export interface BackgroundTask extends TaskState, Omit<RegisterOptions, 'elapsed' | 'timeoutMs'> {
  output: CommandOutput;
}

/** Tracks the commands that moved to the background. They go on after the agent runs that started them. */
export class BackgroundTaskManager {
  /** The calls that wait for a task. The agent's answer will tell the person how it has ended. */
  readonly waits = new Set<{ taskId: string }>();
  readonly #tasks = new Map<string, BackgroundTask>();
  #window: EventSink | undefined;

  /** Sets the window that gets the events of all tasks, of running ones too. */
  setSender(window: EventSink): void {
    this.#window = window;
  }

  register(taskId: string, { elapsed = startStopwatch(), timeoutMs = 0, ...command }: RegisterOptions): void {
    const vault = getVaultPath();
    const task: BackgroundTask = {
      taskId,
      ...command,
      status: 'running',
      elapsed,
      exitCode: null,
      settled: Promise.resolve(),
    };
    this.#tasks.set(taskId, task);
    const stored = keepTask(vault, task);
    task.output.getWindow = () => this.#window;

    const timeLeft = timeoutMs - elapsed();
    const deadline = timeLeft > 0 ? setTimeout(() => this.#stopLate(task), timeLeft) : undefined;
    task.settled = task.running.ended.then(async ({ exitCode }) => {
      clearTimeout(deadline);
      const notice = await task.running.notice;
      if (notice) task.output.close(`\n\n${notice}`);
      if (task.status === 'running') {
        finish(task, exitCode === 0 ? 'completed' : 'failed');
        task.exitCode = exitCode;
      }
      this.#report(task);
      setTimeout(() => this.#tasks.delete(taskId), COMPLETED_TASK_RETENTION_MS).unref();
      await stored;
      await keepTask(vault, task);
    });
  }

  getTask(taskId: string): BackgroundTask | undefined {
    return this.#tasks.get(taskId);
  }

  list(): BackgroundTask[] {
    return [...this.#tasks.values()];
  }

  /** Returns false when the task does not run. */
  kill(taskId: string): boolean {
    const task = this.#tasks.get(taskId);
    if (task?.status !== 'running') return false;
    finish(task, 'killed');
    killProcessTree(task.running.child);
    return true;
  }

  /** Also one that ended hours ago, or before the program was started. */
  async findTask(taskId: string): Promise<TaskState | undefined> {
    return this.getTask(taskId) ?? readTask(getVaultPath(), taskId);
  }

  /** Kills and forgets all tasks, for when the vault is closed. Resolves when their ends are stored. */
  async killAll(): Promise<void> {
    const tasks = this.list();
    for (const { taskId } of tasks) this.kill(taskId);
    this.#tasks.clear();
    await Promise.all(tasks.map(({ settled }) => settled));
  }

  #stopLate(task: BackgroundTask): void {
    if (task.status !== 'running') return;
    finish(task, 'failed');
    task.output.close('\n[Command timed out after moving to background and was killed.]');
    killProcessTree(task.running.child);
  }

  #report({ taskId, toolCallId, command, status, exitCode, output }: BackgroundTask): void {
    output.close();
    const isTold = status === 'killed' || [...this.waits].some((wait) => wait.taskId === taskId);
    if (!isTold && status !== 'running') tellEnd(command, status);
    if (status === 'running' || !this.#window || this.#window.isDestroyed()) return;
    const text = removeCwdMarkers(buildTruncatedOutput(output, MAX_WINDOW_BYTES));
    this.#window.send(IPC_CHANNELS.TASK_COMPLETED, { taskId, toolCallId, status, exitCode, output: text });
  }
}

/** Tells the person, who may have asked for it: the run that started the command is over, and the model learns nothing. */
export function tellEnd(command: string, outcome: EndedCommand['outcome']): void {
  getMainWindow()?.sendWhenHeard(COMMAND_ENDED, { command, outcome });
}

function finish(task: BackgroundTask, status: TaskCompletedPayload['status']): void {
  task.status = status;
  const lasted = task.elapsed();
  task.elapsed = () => lasted;
}

export const backgroundTaskManager = new BackgroundTaskManager();
