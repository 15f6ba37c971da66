import type { Page } from 'puppeteer-core';

/** Processor time in milliseconds of the longest task on the page's main thread during some work. */
export async function measureLongestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.tracing.start({ categories: ['toplevel'] });
  await work();
  const trace = JSON.parse(new TextDecoder().decode(await page.tracing.stop())) as {
    traceEvents: TraceEvent[];
  };
  const pages = trace.traceEvents.filter(
    ({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain',
  );
  const tasks = trace.traceEvents.filter(({ pid, tid }) =>
    pages.some((main) => main.pid === pid && main.tid === tid),
  );
  return tasks.reduce((busiest, { tdur = 0 }) => Math.max(busiest, tdur / 1000), 0);
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds of processor time. */
  tdur?: number;
  args: { name?: string };
}
