import { errorOf, FAILURES } from '../../../../../../shared/failures';
import type { ChartStyle } from '../../../../lib/chart-style';
import { makeTimedWorker } from '../../../../lib/timed-worker';

/** All that the window draws a chart with. */
export interface ChartTrial {
  option: object;
  style: ChartStyle;
  locale: string;
  width: number;
  pixelRatio: number;
}

const TIMEOUT_MS = 10_000;

const trials = makeTimedWorker<string>(
  () => new Worker(new URL('./chart-trial-worker.ts', import.meta.url), { type: 'module' }),
  TIMEOUT_MS,
);

/**
 * Draws and paints a chart in a web worker first, with a timeout, and answers why it cannot be drawn. The chart library runs
 * on the main thread, where nothing can stop it, and one large number in an option is enough to block the window for hours.
 */
export async function tryChart(trial: ChartTrial): Promise<Error | undefined> {
  let failure: string | undefined;
  try {
    failure = await trials.ask(trial);
  } catch {
    return undefined; // a trial that does not begin says nothing about the chart
  }
  if (failure === undefined) return errorOf(FAILURES.chartTooComplex);
  return failure ? new Error(failure) : undefined;
}
