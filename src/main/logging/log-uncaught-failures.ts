import { log } from './logger';

/** A failure that nobody caught is logged, and the program goes on: other runs, schedules and bots depend on it. */
export function logUncaughtFailures(): void {
  const logger = log.scope('system');
  // The terminal may be closed while we go on. To log that would be to write there again, and so on without an end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('uncaughtException', (error) => logger.error('Uncaught exception:', error));
  process.on('unhandledRejection', (reason) => logger.error('Unhandled rejection:', reason));
}
