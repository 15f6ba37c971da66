import { createTaskQueue } from '../../../shared/task-queue';
import { endsWithin } from '../../../shared/wait-at-most';

const IDLE_MS = 30_000;
const START_MS = 10_000;

interface TimedWorker<Answer> {
  /** Resolves with the answer to this request, or with undefined after a timeout. */
  ask(request: unknown): Promise<Answer | undefined>;
}

/**
 * A web worker with a timeout, for untrusted texts that could keep it busy for hours. It queues its requests and is
 * terminated when one takes longer than `longestMs`. The worker's script must post any message when it is ready, and
 * then one answer to each request. When it does not start, the request fails, and the next one tries a new worker.
 */
export function makeTimedWorker<Answer>(startWorker: () => Worker, longestMs: number): TimedWorker<Answer> {
  let worker: Worker | undefined;
  const enqueue = createTaskQueue();
  let closing: ReturnType<typeof setTimeout> | undefined;

  const stop = () => {
    worker?.terminate();
    worker = undefined;
  };
  const work = async (request: unknown) => {
    clearTimeout(closing);
    let answer: { data: Answer } | undefined;
    try {
      if (!worker) {
        worker = startWorker();
        if (!(await nextMessage(worker, START_MS))) throw new Error('The worker does not start');
      }
      worker.postMessage(request);
      answer = await nextMessage<Answer>(worker, longestMs);
    } finally {
      if (answer) closing = setTimeout(stop, IDLE_MS);
      else stop(); // the next request starts a new worker
    }
    return answer?.data;
  };
  return {
    ask: (request) => enqueue(() => work(request)),
  };
}

/** Undefined when none comes in time. */
async function nextMessage<Answer>(worker: Worker, limitMs: number): Promise<{ data: Answer } | undefined> {
  let message: { data: Answer } | undefined;
  const arrived = new Promise<void>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<Answer>) => {
      message = { data };
      resolve();
    };
    worker.onerror = ({ message: problem }) => reject(new Error(problem));
  });
  await endsWithin(limitMs, arrived);
  return message;
}
