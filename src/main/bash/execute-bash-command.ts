import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import { resolve } from 'node:path';

import type { EventSink } from '../../platform/desktop/types';
import { startStopwatch } from '../../shared/stopwatch';
import { isRecord, messageOf } from '../../shared/values';
import { endsWithin, waitAtMost } from '../../shared/wait-at-most';
import { guardWork } from '../guard/guard-work';
import { getVaultPath } from '../vault/current-vault';
import { expandHome } from '../vault/files/vault-path';
import { backgroundTaskManager, tellEnd } from './background-tasks';
import type { ShellSession } from './bash-session';
import { buildTruncatedOutput, CommandOutput } from './command-output';
import { removeCwdMarkers } from './cwd-marker';
import { namedByCommand } from './named-by-command';
import { onlyDeletesBackups, onlyReads } from './only-reads';
import {
  type CommandEnd,
  killProcessTree,
  type RunningCommand,
  startCommand,
  wasKilled,
} from './running-command';

/** Default and maximum timeout of a command, in seconds. */
export const DEFAULT_TIMEOUT = 600;
const AUTO_BACKGROUND_MS = 120_000;
/** A command that does not end when it is asked to is killed after two seconds. */
const KILL_MS = 5000;
/**
 * Whoever stops an answer does not wait for the end of its last command. Shorter than the grace period of the agent; a
 * sub-agent needs that for its own report.
 */
const STOPPED_MS = 200;
/** The next question tells the exact place, unless the program is closed before that. */
const NOT_LOOKED_YET = '[Former texts of what it had changed or deleted are put into .marigrove/backups]';
const UNNOTICED_MS = 10_000;
/** What only reads prints no progress bar. */
const OVERWRITTEN = "[Text before carriage returns was left out. To see it: cat FILE | tr '\\r' '\\n']";

interface BashExecOptions {
  command: string;
  /** Seconds. */
  timeout: number;
  /** Working directory for this command only, relative to the vault. */
  cwd?: string;
  /** The window to which the output is streamed while the command runs. */
  sender?: EventSink;
  toolCallId?: string;
  signal?: AbortSignal;
  session?: ShellSession;
}

export interface BashExecResult {
  /** Null when the command was stopped or goes on in the background, -1 when the command was not run. */
  exitCode: number | null;
  /** Both streams, in the order in which they were written. */
  stdout: string;
  /** Why the command was not run; otherwise empty. */
  stderr: string;
  timedOut: boolean;
  stalled: false;
  backgrounded: boolean;
  taskId?: string;
}

const result = (found: Partial<BashExecResult>): BashExecResult => ({
  exitCode: null,
  stdout: '',
  stderr: '',
  timedOut: false,
  stalled: false,
  backgrounded: false,
  ...found,
});

function notStarted(error: unknown): BashExecResult {
  const isTooLong = isRecord(error) && error.code === 'E2BIG';
  const stderr = isTooLong
    ? 'The command is too long for the system. Write its text to a file first, with write_file.'
    : messageOf(error);
  return result({ exitCode: -1, stderr });
}

/** Runs a command until it ends or hits its timeout; one that takes long moves to the background. Never rejects. */
export const executeBashCommand = (options: BashExecOptions): Promise<BashExecResult> =>
  execute(options).catch((error) => (options.signal?.aborted ? result({}) : notStarted(error)));

async function execute(options: BashExecOptions): Promise<BashExecResult> {
  const { command, timeout, cwd, sender, toolCallId = '', signal, session } = options;
  signal?.throwIfAborted();
  const elapsed = startStopwatch();
  const output = new CommandOutput(toolCallId, sender);
  const folder = requireWorkingFolder(cwd, session);
  const start = () => {
    signal?.throwIfAborted();
    const customEnv = session?.state.customEnv ?? {};
    return startCommand(session?.wrapCommand(command) ?? command, { cwd: folder, customEnv, output });
  };
  const rights = () => ({
    named: namedByCommand(command),
    mayDeleteBackups: onlyDeletesBackups(command, folder),
  });
  const running = onlyReads(command)
    ? start()
    : await waitAtMost({ limitMs: Infinity, signal }, guardWork(rights(), start), 'The command');
  session?.applyExports(command);
  const outcome = await firstOutcome(running.ended, timeout * 1000, signal);
  const shellNotice = cwd ? '' : folderNotice(command, session);

  if (outcome === 'backgrounded') {
    const taskId = `bg-${randomUUID().slice(0, 8)}`;
    const printed = removeCwdMarkers(output.text);
    backgroundTaskManager.register(taskId, {
      toolCallId,
      command,
      running,
      output,
      elapsed,
      timeoutMs: timeout * 1000,
    });
    const hint = `[Command moved to background. Call check_task({ task_id: "${taskId}" }) to wait for the result.]`;
    return result({ backgrounded: true, taskId, stdout: paragraphs(printed, hint, shellNotice) });
  }
  output.close();
  if (outcome === 'timedOut' || outcome === 'aborted') {
    killProcessTree(running.child);
    const hasEnded =
      outcome === 'timedOut'
        ? await endsWithin(KILL_MS, running.ended)
        : !session?.isOfSubagent && (await endsWithin(STOPPED_MS, running.notice ?? running.ended));
    const notice = hasEnded ? await running.notice : running.notice && NOT_LOOKED_YET;
    if (!hasEnded && running.notice) session?.addLateNotice(running.notice);
    const stdout = paragraphs(removeCwdMarkers(output.text), shellNotice, notice);
    return result({ stdout, timedOut: outcome === 'timedOut' });
  }
  if (outcome.error) return notStarted(outcome.error);
  tellWhenGone(command, running);

  const { exitCode } = outcome;
  const notice = output.hasOverwritten && onlyReads(command) ? OVERWRITTEN : await running.notice;
  const printed = buildTruncatedOutput(output);
  if (!session) return result({ exitCode, stdout: paragraphs(printed, notice) });
  const found = session.extractCwd(printed);
  if (!cwd && found.cwd) session.setCwd(found.cwd);
  return result({ exitCode, stdout: paragraphs(found.cleaned, found.cwd ? '' : shellNotice, notice) });
}

/** For a long task that was started with "&". What ends right after its command needs no notice. */
function tellWhenGone(command: string, { child, gone }: RunningCommand): void {
  const elapsed = startStopwatch();
  void gone.then(() => {
    if (elapsed() >= UNNOTICED_MS && !wasKilled(child)) tellEnd(command, 'ended');
  });
}

const paragraphs = (...texts: (string | undefined)[]): string => texts.filter(Boolean).join('\n\n');

/**
 * The shell only follows a `cd` when the command ends by itself. After a timeout, in the background or with `exit`, the
 * model has to know that the next command does not run in the folder it went to.
 */
const folderNotice = (command: string, session: ShellSession | undefined): string =>
  session && /\b(?:cd|pushd|popd)\b/.test(command)
    ? `[The shell is still in ${workingFolder(undefined, session)}]`
    : '';

/** The folder in which a command would run; "~" is the home folder, and other folders are relative to the vault. */
export function workingFolder(cwd: string | undefined, session: ShellSession | undefined): string {
  const vault = getVaultPath();
  return cwd ? resolve(vault, expandHome(cwd)) : session?.state.cwd || vault || process.cwd();
}

/** Throws when the folder is gone. Run anywhere else, a command such as `rm *` would delete other files. */
function requireWorkingFolder(cwd: string | undefined, session: ShellSession | undefined): string {
  const folder = workingFolder(cwd, session);
  if (isFolder(folder)) return folder;
  const vault = getVaultPath();
  const notRun = `The working folder does not exist: ${folder}. The command was not run.`;
  if (cwd || !session || !isFolder(vault)) throw new Error(notRun);
  session.setCwd(vault);
  throw new Error(`${notRun} The shell is in ${vault} now.`);
}

const isFolder = (path: string): boolean =>
  path !== '' && (statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false);

type Outcome = 'timedOut' | 'backgrounded' | 'aborted' | CommandEnd;

function firstOutcome(
  ended: Promise<CommandEnd>,
  timeoutMs: number,
  signal: AbortSignal | undefined,
): Promise<Outcome> {
  return new Promise((resolve) => {
    const settle = (outcome: Outcome) => {
      clearTimeout(timeoutTimer);
      clearTimeout(backgroundTimer);
      signal?.removeEventListener('abort', abort);
      resolve(outcome);
    };
    const abort = () => settle('aborted');
    // The order of the timers matters: when both fire at the same moment, the timeout must win over the background.
    const timeoutTimer = setTimeout(settle, timeoutMs, 'timedOut');
    const backgroundTimer = setTimeout(settle, AUTO_BACKGROUND_MS, 'backgrounded');
    signal?.addEventListener('abort', abort);
    void ended.then(settle);
  });
}
