import { log } from './logger';

/** Logs uncaught exceptions and unhandled rejections instead of crashing: other runs, schedules and bots go on. */
export function logUncaughtFailures(): void {
  const logger = log.scope('system');
  // Ignores write errors (EPIPE) after the terminal was closed: logging them would write there again, in a loop.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('uncaughtException', (error) => logger.error('Uncaught exception:', error));
  process.on('unhandledRejection', (reason) => logger.error('Unhandled rejection:', reason));
}
