import { monitorEventLoopDelay } from 'node:perf_hooks';

/** How long the event loop did not turn at worst, in milliseconds: for that long no window gets an answer. */
export async function longestStall(work: () => unknown): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  await work();
  delay.disable();
  return delay.max / 1e6;
}
