import type { EventSink } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { startStopwatch, type Stopwatch } from '../../shared/stopwatch';
import type { TaskCompletedPayload } from '../../shared/types/stream-events';
import { buildTruncatedOutput, type CommandOutput } from './command-output';
import { removeCwdMarkers } from './cwd-marker';
import { MAX_WINDOW_BYTES } from './output-limits';
import { killProcessTree, type RunningCommand } from './running-command';

/** How long the output of a completed task is kept. */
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

export interface BackgroundTask extends Omit<RegisterOptions, 'elapsed' | 'timeoutMs'> {
  taskId: string;
  status: 'running' | TaskCompletedPayload['status'];
  /** Stands still when the command has ended. */
  elapsed: Stopwatch;
  /** Null unless the command ended by itself. */
  exitCode: number | null;
}

/** Tracks the commands that moved to the background. They go on after the agent runs that started them. */
export class BackgroundTaskManager {
  readonly #tasks = new Map<string, BackgroundTask>();
  #window: EventSink | undefined;

  /** Sets the window that gets the events of all tasks, of running ones too. */
  setSender(window: EventSink): void {
    this.#window = window;
  }

  register(taskId: string, { elapsed = startStopwatch(), timeoutMs = 0, ...command }: RegisterOptions): void {
    const task: BackgroundTask = { taskId, ...command, status: 'running', elapsed, exitCode: null };
    this.#tasks.set(taskId, task);
    task.output.getWindow = () => this.#window;

    const timeLeft = timeoutMs - elapsed();
    const deadline = timeLeft > 0 ? setTimeout(() => this.#stopLate(task), timeLeft) : undefined;
    void task.running.ended.then(({ exitCode }) => {
      clearTimeout(deadline);
      if (task.status === 'running') {
        finish(task, exitCode === 0 ? 'completed' : 'failed');
        task.exitCode = exitCode;
      }
      this.#report(task);
      setTimeout(() => this.#tasks.delete(taskId), COMPLETED_TASK_RETENTION_MS).unref();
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

  /** Kills and forgets all tasks, for when the program quits. */
  killAll(): void {
    for (const taskId of this.#tasks.keys()) this.kill(taskId);
    this.#tasks.clear();
  }

  #stopLate(task: BackgroundTask): void {
    if (task.status !== 'running') return;
    finish(task, 'failed');
    task.output.close('\n[Command timed out after moving to background and was killed.]');
    killProcessTree(task.running.child);
  }

  #report({ taskId, toolCallId, status, exitCode, output }: BackgroundTask): void {
    output.close();
    if (status === 'running' || !this.#window || this.#window.isDestroyed()) return;
    const text = removeCwdMarkers(buildTruncatedOutput(output, MAX_WINDOW_BYTES));
    this.#window.send(IPC_CHANNELS.TASK_COMPLETED, { taskId, toolCallId, status, exitCode, output: text });
  }
}

function finish(task: BackgroundTask, status: TaskCompletedPayload['status']): void {
  task.status = status;
  const lasted = task.elapsed();
  task.elapsed = () => lasted;
}

export const backgroundTaskManager = new BackgroundTaskManager();
