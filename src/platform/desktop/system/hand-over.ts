import { spawn } from 'node:child_process';

/** A launcher that still runs after this timeout counts as successful: it has become the opened program itself. */
const SUCCESS_AFTER_MS = 2_000;

/**
 * Spawns a detached child process, which neither keeps this process alive nor ends with it. Resolves when it exits
 * successfully or still runs after the timeout; rejects when it is missing or exits with an error code.
 */
export function handOver(program: string, args: string[], options: HandOverOptions = {}): Promise<void> {
  const { env, verbatimArguments, ignoreExitCode } = options;
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      detached: process.platform !== 'win32', // there it would open a console window, and children outlive us anyway
      stdio: 'ignore',
      windowsHide: true,
      windowsVerbatimArguments: verbatimArguments,
      env: { ...process.env, ...env },
    });
    child.unref();
    const timer = setTimeout(resolve, SUCCESS_AFTER_MS);
    child.once('error', (error) => {
      clearTimeout(timer);
      reject(error);
    });
    child.once('exit', (code) => {
      clearTimeout(timer);
      if (code === 0 || ignoreExitCode) resolve();
      else reject(new Error(`${program} failed with exit code ${code}`));
    });
  });
}

interface HandOverOptions {
  env?: Record<string, string>;
  /** Windows: the arguments are quoted already. */
  verbatimArguments?: boolean;
  ignoreExitCode?: boolean;
}
