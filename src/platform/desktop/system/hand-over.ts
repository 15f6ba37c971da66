import { spawn } from 'node:child_process';

/** A starter that still runs after this time has become the program that shows the thing. */
const TAKEN_AFTER_MS = 2_000;

/**
 * Starts a program that goes on without us: it neither holds this process open nor ends with it. Resolves once it has
 * done its work or is plainly at it, and rejects when it is missing or says that it failed.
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
    const taken = setTimeout(resolve, TAKEN_AFTER_MS);
    child.once('error', (error) => {
      clearTimeout(taken);
      reject(error);
    });
    child.once('exit', (code) => {
      clearTimeout(taken);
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
