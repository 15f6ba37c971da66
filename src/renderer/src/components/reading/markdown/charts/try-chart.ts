import { makeTimedWorker } from '../../../../lib/timed-worker';

const TIMEOUT_MS = 2000;

const trials = makeTimedWorker<true>(
  () => new Worker(new URL('./chart-trial-worker.ts', import.meta.url), { type: 'module' }),
  TIMEOUT_MS,
);

/**
 * Tests in a web worker, with a timeout, whether an option renders in time. The chart library runs on the main
 * thread, where nothing can stop it, and one large number in an option is enough to block the window for hours.
 */
export const rendersInTime = async (option: object): Promise<boolean> => (await trials.ask(option)) ?? false;
