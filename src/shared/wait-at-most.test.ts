/*
 * Checks that `waitAtMost` settles with whichever comes first: the work, the limit or the abort.
 */
import { expect, test } from 'vitest';

import { waitAtMost } from './wait-at-most';

const never = new Promise<string>(() => {});
const limit = { limitMs: 5000 };

test('a wait ends with the work, the time limit or the signal, whichever comes first', async () => {
  expect(await waitAtMost(limit, Promise.resolve('done'), 'The work')).toBe('done');
  // The message counts whole seconds, rounded down, so a limit of 1 ms reads "0s".
  await expect(waitAtMost({ limitMs: 1 }, never, 'The work')).rejects.toThrow('The work timed out after 0s');
  const stopping = new AbortController();
  const stopped = waitAtMost({ ...limit, signal: stopping.signal }, never, 'The work');
  stopping.abort();
  await expect(stopped).rejects.toThrow('The work was stopped');
  // This signal was aborted before the call and fires no further event; only the check of
  // `signal.aborted` can end the wait.
  const late = waitAtMost({ ...limit, signal: stopping.signal }, never, 'The work');
  await expect(late).rejects.toThrow('The work was stopped');
});
