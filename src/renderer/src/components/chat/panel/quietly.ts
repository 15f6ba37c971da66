import { createLogger } from '../../../lib/logger';

/**
 * Turns an async action into an event handler that is not awaited. A failure is only logged: the screen keeps showing
 * the stored state.
 */
export const quietly =
  <Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) =>
  (...args: Args): void => {
    work(...args).catch((error: unknown) => createLogger('chat').error('The request failed:', error));
  };
