import { makeTimedWorker } from '../../../../lib/timed-worker';

const LONGEST_MS = 2000;

const trials = makeTimedWorker<true>(
  () => new Worker(new URL('./chart-trial-worker.ts', import.meta.url), { type: 'module' }),
  LONGEST_MS,
);

/**
 * Whether the chart library can draw an option in time. It works in the window's own thread, where nothing can stop it,
 * and one large number in an option is enough to keep it busy for hours: so it has to do it in another thread first.
 */
export const isDrawnInTime = async (option: object): Promise<boolean> => (await trials.ask(option)) ?? false;
