import { type ChildProcess, spawn } from 'node:child_process';

import { getShellConfig } from './bash-shell';
import type { CommandOutput } from './command-output';

/**
 * Starts the shell with a watchdog in the same process group. It reads from a pipe and kills the whole group, first with
 * SIGTERM and later with SIGKILL, when it reads a line (see `killProcessTree`) or when this program dies, even by SIGKILL,
 * which closes the pipe. The pipe also closes when the shell has ended; background processes that it left running on
 * purpose are then not killed.
 */
const WITH_WATCHDOG = [
  'exec 3<&0',
  '{',
  '  trap "" TERM',
  '  read -r order',
  '  [ "$order" ] || kill -0 $$ || exit',
  '  kill -s TERM -- -$$',
  '  sleep 2',
  '  kill -s KILL -- -$$',
  '} <&3 >/dev/null 2>&1 &',
  'exec "$0" "$@" </dev/null 3<&-',
].join('\n');

/** Backpressure: pauses reading after a chunk of this size, or a flood of output would block the event loop. */
const PAUSE_AFTER_CHARS = 16_384;
const PAUSE_MS = 5;

export interface CommandEnd {
  /** Null when a signal ended the shell, -1 when it could not be started. */
  exitCode: number | null;
  error?: Error;
}

export interface RunningCommand {
  child: ChildProcess;
  /** Resolves when the shell has exited and its output pipes are closed, also by the processes that it started. */
  ended: Promise<CommandEnd>;
}

export function startCommand(
  command: string,
  options: { cwd: string; customEnv: Record<string, string>; output: CommandOutput },
): RunningCommand {
  const { shell, args } = getShellConfig();
  const isWindows = process.platform === 'win32';
  const child = spawn(
    isWindows ? shell : '/bin/sh',
    [...(isWindows ? args : ['-c', WITH_WATCHDOG, shell, ...args]), command],
    {
      cwd: options.cwd,
      env: { ...process.env, ...options.customEnv, FORCE_COLOR: '0', NO_COLOR: '1' },
      stdio: [isWindows ? 'ignore' : 'pipe', 'pipe', 'pipe'],
      detached: !isWindows, // a process group of its own, which can be ended as a whole
      windowsHide: true,
    },
  );
  const ended = new Promise<CommandEnd>((resolve) => {
    child.on('close', (exitCode) => resolve({ exitCode }));
    child.on('error', (error) => resolve({ exitCode: -1, error }));
  });
  child.stdin?.on('error', () => {}); // the watchdog has ended
  for (const stream of ['stdout', 'stderr'] as const) {
    const pipe = child[stream];
    pipe?.setEncoding('utf8').on('data', (text: string) => {
      options.output.add(text, stream);
      if (text.length < PAUSE_AFTER_CHARS) return;
      pipe.pause();
      setTimeout(() => pipe.resume(), PAUSE_MS);
    });
  }
  return { child, ended };
}

export function killProcessTree(child: ChildProcess): void {
  if (!child.pid) return;
  if (process.platform === 'win32') {
    spawn('taskkill', ['/T', '/F', '/PID', String(child.pid)], { stdio: 'ignore' }).on('error', () => {});
    return;
  }
  child.stdin?.end('kill\n');
  try {
    process.kill(-child.pid, 'SIGTERM');
  } catch {
    child.kill('SIGTERM');
  }
}
