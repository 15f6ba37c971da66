import { log } from './logger';

/** A failure that nobody caught is logged, and the program goes on: other runs, schedules and bots depend on it. */
export function logUncaughtFailures(): void {
  const logger = log.scope('system');
  process.on('uncaughtException', (error) => logger.error('Uncaught exception:', error));
  process.on('unhandledRejection', (reason) => logger.error('Unhandled rejection:', reason));
}
