import { spawn } from 'node:child_process';

import { endsWithin } from '../../../shared/wait-at-most';

/** A launcher that still runs after this timeout counts as successful: it has become the opened program itself. */
const SUCCESS_AFTER_MS = 2_000;

/**
 * Spawns a detached child process, which neither keeps this process alive nor ends with it. Resolves when it exits
 * successfully or still runs after the timeout; rejects when it is missing or exits with an error code.
 */
export async function handOver(
  program: string,
  args: string[],
  options: HandOverOptions = {},
): Promise<void> {
  const { env, verbatimArguments, ignoreExitCode } = options;
  const ended = new Promise<void>((resolve, reject) => {
    const child = spawn(program, args, {
      detached: process.platform !== 'win32', // there it would open a console window, and children outlive us anyway
      stdio: 'ignore',
      windowsHide: true,
      windowsVerbatimArguments: verbatimArguments,
      env: { ...process.env, ...env },
    });
    child.unref();
    child.once('error', reject);
    child.once('exit', (code) => {
      if (code === 0 || ignoreExitCode) resolve();
      else reject(new Error(`${program} failed with exit code ${code}`));
    });
  });
  await endsWithin(SUCCESS_AFTER_MS, ended);
}

interface HandOverOptions {
  env?: Record<string, string>;
  /** Windows: the arguments are quoted already. */
  verbatimArguments?: boolean;
  ignoreExitCode?: boolean;
}
