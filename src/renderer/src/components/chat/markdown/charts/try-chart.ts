const LONGEST_MS = 2000;
const IDLE_MS = 10_000;

let worker: Promise<Worker> | undefined;
let last: Promise<unknown> = Promise.resolve();
let closing: ReturnType<typeof setTimeout> | undefined;

/**
 * Whether the chart library can draw an option in time. It works in the window's own thread, where nothing can stop it,
 * and one large number in an option is enough to keep it busy for hours: so it has to do it in another thread first.
 */
export function isDrawnInTime(option: object): Promise<boolean> {
  const trial = last.then(() => tryOut(option));
  last = trial.catch(() => {});
  return trial;
}

async function tryOut(option: object): Promise<boolean> {
  clearTimeout(closing);
  const thread = await (worker ??= start());
  thread.postMessage(option);
  const isInTime = await hearsFrom(thread, LONGEST_MS);
  if (isInTime) closing = setTimeout(stop, IDLE_MS, thread);
  else stop(thread);
  return isInTime;
}

async function start(): Promise<Worker> {
  const thread = new Worker(new URL('./chart-trial-worker.ts', import.meta.url), { type: 'module' });
  await hearsFrom(thread); // it has the library to load first
  return thread;
}

function stop(thread: Worker): void {
  thread.terminate();
  worker = undefined;
}

const hearsFrom = (thread: Worker, withinMs?: number): Promise<boolean> =>
  new Promise((resolve, reject) => {
    thread.onmessage = () => resolve(true);
    thread.onerror = ({ message }) => reject(new Error(message));
    if (withinMs) setTimeout(resolve, withinMs, false);
  });
