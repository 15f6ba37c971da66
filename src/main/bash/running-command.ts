import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Socket } from 'node:net';

import { tryTo } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { getShellConfig } from './bash-shell';
import type { CommandOutput } from './command-output';
import { withShellFunctions } from './shell-functions';
import { callWatchdog, dismissWatchdog, WITH_WATCHDOG } from './watchdog';

/** A command that left a server running has ended once this long nothing was printed. */
const QUIET_MS = 500;
/** The same for one that never stops printing. */
const MAX_NOISE_MS = 5000;

/** Backpressure: pauses reading after a chunk of this size, or a flood of output would block the event loop. */
const PAUSE_AFTER_CHARS = 16_384;
const PAUSE_MS = 5;
const MAX_FLOOD_GAP_MS = 50;

export interface CommandEnd {
  /** Null when a signal ended the shell, -1 when it could not be started. */
  exitCode: number | null;
  error?: Error;
}

export interface RunningCommand {
  child: ChildProcess;
  /**
   * Resolves when the shell has exited and all its output has arrived. Processes that it left running go on until the
   * vault is closed.
   */
  ended: Promise<CommandEnd>;
  /** Resolves when the processes that it left running have ended, too. */
  gone: Promise<void>;
  /** What the agent has to know after the end, if there is something. Never rejects. */
  notice?: Promise<string>;
}

export function startCommand(
  command: string,
  options: { cwd: string; customEnv: Record<string, string>; output: CommandOutput },
): RunningCommand {
  const { shell, args } = getShellConfig();
  const isWindows = process.platform === 'win32';
  const withFunctions = withShellFunctions(command);
  const child = spawn(
    isWindows ? shell : '/bin/sh',
    [...(isWindows ? args : ['-c', WITH_WATCHDOG, shell, ...args]), withFunctions.command],
    {
      cwd: options.cwd,
      env: {
        ...process.env,
        ...options.customEnv,
        ...withFunctions.env,
        // Otherwise `pwd` prints where a symbolic link leads: out of the vault, where the file tools refuse the path.
        ...(!isWindows && { PWD: options.cwd }),
        FORCE_COLOR: '0',
        NO_COLOR: '1',
      },
      stdio: ['ignore', 'pipe', 'pipe', ...(isWindows ? [] : (['pipe', 'pipe'] as const))],
      detached: !isWindows, // a process group of its own, which can be ended as a whole
      windowsHide: true,
    },
  );
  child.stdio[3]?.on('error', () => {}); // the watchdog has ended
  const isServer = IN_BACKGROUND.test(command);
  const ended = followOutput(child, options.output, () => !isServer && release(child));
  const gone = followProcesses(child, ended).then(() => release(child));
  guarded.set(child, gone);
  return { child, ended, gone };
}

async function followProcesses(child: ChildProcess, ended: Promise<CommandEnd>): Promise<void> {
  const pipe = child.stdio[4] as Socket | null | undefined; // closes when the last process has ended
  const closed = pipe && once(pipe.resume().unref(), 'close').catch(() => {}); // broken is closed, too
  const { error } = await ended;
  if (!error) await closed;
}

function followOutput(
  child: ChildProcess,
  output: CommandOutput,
  whenClosed: () => void,
): Promise<CommandEnd> {
  return new Promise((resolve) => {
    const open = new Set<'stdout' | 'stderr'>(['stdout', 'stderr']);
    let end: CommandEnd | undefined;
    let quietTimer: NodeJS.Timeout | undefined;
    const check = () => {
      clearTimeout(quietTimer);
      if (!end) return;
      if (open.size > 0) {
        quietTimer = setTimeout(resolve, QUIET_MS, end);
        return;
      }
      whenClosed();
      resolve(end);
    };
    for (const stream of open) {
      const pipe = child[stream];
      const other = child[stream === 'stdout' ? 'stderr' : 'stdout'];
      let floodTimer: NodeJS.Timeout | undefined;
      const endFlood = () => {
        clearTimeout(floodTimer);
        other?.resume();
      };
      pipe?.setEncoding('utf8').on('data', (text: string) => {
        output.add(text, stream);
        check();
        if (text.length < PAUSE_AFTER_CHARS) return endFlood();
        clearTimeout(floodTimer);
        pipe.pause();
        setTimeout(() => pipe.resume(), PAUSE_MS);
        other?.pause(); // an error after a long output must not stand in the middle of it
        floodTimer = setTimeout(endFlood, MAX_FLOOD_GAP_MS);
      });
      pipe?.on('close', () => {
        open.delete(stream);
        endFlood();
        check();
      });
    }
    child.on('exit', (exitCode) => {
      end = { exitCode };
      setTimeout(resolve, MAX_NOISE_MS, end).unref();
      check();
    });
    child.on('error', (error) => resolve({ exitCode: -1, error }));
  });
}

/** "&" between two commands, and not the one in "&&", "2>&1" or "&>"; `setsid -f` does the same. */
const IN_BACKGROUND = /(?<![&>])&(?![&>])|\bsetsid\b/;

/** Commands whose watchdog still waits, so that what they have left running ends with the program, too. */
const guarded = new Map<ChildProcess, Promise<void>>();

function release(child: ChildProcess): void {
  dismissWatchdog(child);
  guarded.delete(child);
}

/** Long enough for most processes to end when they are asked to. */
const KILL_MS = 1000;

/** Ends all commands with the servers that they have left running: none may write into a vault that is closed. */
export async function killAllCommands(): Promise<void> {
  const ending = [...guarded.values()];
  for (const child of guarded.keys()) killProcessTree(child);
  await endsWithin(KILL_MS, Promise.all(ending));
}

const killed = new WeakSet<ChildProcess>();

/** Whether the program has ended the command, or what that had left running. */
export const wasKilled = (child: ChildProcess): boolean => killed.has(child);

export function killProcessTree(child: ChildProcess): void {
  const { pid } = child;
  if (!pid) return;
  killed.add(child);
  if (process.platform === 'win32') {
    spawn('taskkill', ['/T', '/F', '/PID', String(pid)], { stdio: 'ignore' }).on('error', () => {});
    return;
  }
  void callWatchdog(child).then((isCalled) => {
    if (!isCalled) tryTo(() => process.kill(-pid, 'SIGTERM'));
  });
}
