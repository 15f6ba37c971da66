import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

import { readPlainText, writeFileAtomic } from '../../platform/files';
import { ageOf, type Stopwatch } from '../../shared/stopwatch';
import type { TaskCompletedPayload } from '../../shared/types/stream-events';
import { numberOr, parseRecord, textOr } from '../../shared/values';
import { log } from '../logging/logger';
import { makeFolder } from '../vault/files/vault-folder';
import type { CommandOutput } from './command-output';

const KEPT_MS = 24 * 60 * 60_000;

/** A command in the background, as far as the agent asks for it. */
export interface TaskState {
  taskId: string;
  /** As the model gave it. */
  command: string;
  status: 'running' | TaskCompletedPayload['status'];
  /** Null unless the command ended by itself. */
  exitCode: number | null;
  /** Stands still when the command has ended. */
  elapsed: Stopwatch;
  output: Pick<CommandOutput, 'text' | 'totalBytes'>;
  /** Resolves when the command has ended and nothing is added to its output any more. */
  settled: Promise<void>;
}

const folderIn = (vault: string) => join(vault, '.marigrove', 'background-tasks');
const fileOf = (vault: string, taskId: string) => join(folderIn(vault), `${taskId}.json`);

/** Stores a task in the vault for a day, because the conversation may ask for it after a restart. Never rejects. */
export async function keepTask(vault: string, task: TaskState): Promise<void> {
  if (!vault) return;
  const { taskId, command, status, exitCode, elapsed, output } = task;
  const { text, totalBytes } = output;
  const record = { command, status, exitCode, elapsedMs: elapsed(), totalBytes, text };
  try {
    makeFolder(folderIn(vault), vault);
    await writeFileAtomic(fileOf(vault, taskId), JSON.stringify(record), { mode: 0o600 });
  } catch (error) {
    log.scope('background-tasks').warn('A task is not stored:', error);
  }
}

/** Undefined for a task that is unknown or too old. */
export async function readTask(vault: string, taskId: string): Promise<TaskState | undefined> {
  if (!vault || !/^bg-[\da-f]{8}$/.test(taskId)) return undefined; // the id comes from a model
  await removeOldTasks(vault);
  const stored = parseRecord(await readPlainText(fileOf(vault, taskId)).catch(() => ''));
  if (!stored) return undefined;
  const { status } = stored;
  const hasEnded = status === 'completed' || status === 'failed';
  const elapsedMs = numberOr(stored.elapsedMs, 0);
  const text = textOr(stored.text, '');
  return {
    taskId,
    command: textOr(stored.command, ''),
    status: hasEnded ? status : 'killed', // nobody could store the end of one that ran when the program was killed
    exitCode: typeof stored.exitCode === 'number' ? stored.exitCode : null,
    elapsed: () => elapsedMs,
    output: { text, totalBytes: numberOr(stored.totalBytes, text.length) },
    settled: Promise.resolve(),
  };
}

export async function removeOldTasks(vault: string): Promise<void> {
  for (const name of await readdir(folderIn(vault)).catch(() => [])) {
    const path = join(folderIn(vault), name);
    const stats = await stat(path).catch(() => undefined);
    if (stats && ageOf(stats.mtimeMs) > KEPT_MS) await rm(path, { force: true }).catch(() => {});
  }
}
