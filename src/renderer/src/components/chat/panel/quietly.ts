import { createLogger } from '../../../lib/logger';

/** What a button asks for: nobody waits for it, and after a failure the screen goes on showing what is true. */
export const quietly =
  <Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) =>
  (...args: Args): void => {
    work(...args).catch((error: unknown) => createLogger('chat').error('The request failed:', error));
  };
