import { setImmediate } from 'node:timers/promises';

/** Short enough that a window's call never notices the wait. */
const SLICE_MS = 5;

/** Cuts long work on the main thread into slices: to be awaited after each small step of it. */
export function createPacer(): () => Promise<void> | undefined {
  let sliceStart = performance.now();
  return () => {
    if (performance.now() - sliceStart < SLICE_MS) return undefined;
    return setImmediate().then(() => {
      sliceStart = performance.now();
    });
  };
}
