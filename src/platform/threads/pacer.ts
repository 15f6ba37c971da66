import { setImmediate } from 'node:timers/promises';

/** Short enough that a call from a window is not delayed noticeably. */
const SLICE_MS = 5;

/**
 * Yields to the event loop during long work, so that it does not block the main thread. Await the returned function
 * after each small step of the work.
 */
export function createPacer(): () => Promise<void> | undefined {
  let sliceStart = performance.now();
  return () => {
    if (performance.now() - sliceStart < SLICE_MS) return undefined;
    return setImmediate().then(() => {
      sliceStart = performance.now();
    });
  };
}
