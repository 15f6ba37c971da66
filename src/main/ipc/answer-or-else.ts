import type { Logger } from '../logging/logger';

interface OrElse<Answer> {
  logger: Logger;
  /** For the log. */
  failure: string;
  fallback: () => Answer;
  /** Errors that the window has to get, because the person can mend their cause. */
  isForPerson?: (error: unknown) => boolean;
}

/** Logs an error and answers with the fallback, for requests where the window itself shows the failure. */
export async function answerOrElse<Answer>(
  answer: () => Answer | Promise<Answer>,
  { logger, failure, fallback, isForPerson }: OrElse<Answer>,
): Promise<Answer> {
  try {
    return await answer();
  } catch (error) {
    if (isForPerson?.(error)) throw error;
    logger.warn(failure, error);
    return fallback();
  }
}
