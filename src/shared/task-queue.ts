export type TaskQueue = <Result>(task: () => Result | Promise<Result>) => Promise<Result>;

/** Runs tasks one after another. A failed task rejects for its caller, and the next one runs all the same. */
export function createTaskQueue(): TaskQueue {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const result = last.then(task);
    last = result.catch(() => {});
    return result;
  };
}

/** A concurrency limit: runs this many tasks side by side, and the others when one of them has ended. */
export function createLimitedQueue(limit: number): TaskQueue {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async (task) => {
    if (running < limit) running += 1;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await task();
    } finally {
      const startNext = waiting.shift();
      if (startNext) startNext();
      else running -= 1;
    }
  };
}

/** A queue for each key: tasks of different keys run side by side. A key without tasks takes no memory. */
export function createKeyedQueue(): <Result>(
  key: string,
  task: () => Result | Promise<Result>,
) => Promise<Result> {
  const queues = new Map<string, { enqueue: TaskQueue; tasks: number }>();
  return async (key, task) => {
    const queue = queues.get(key) ?? { enqueue: createTaskQueue(), tasks: 0 };
    queues.set(key, queue);
    queue.tasks += 1;
    try {
      return await queue.enqueue(task);
    } finally {
      queue.tasks -= 1;
      if (queue.tasks === 0) queues.delete(key);
    }
  };
}

/** Semaphore: runs at most `count` tasks at the same time. An aborted task leaves the queue at once. */
export function createSlots(count: number) {
  const waiting = new Set<() => void>();
  let free = count;
  const takeSlot = (signal?: AbortSignal) =>
    new Promise<void>((resolve, reject) => {
      const start = () => {
        signal?.removeEventListener('abort', leave);
        resolve();
      };
      const leave = () => {
        waiting.delete(start);
        reject(signal?.reason as Error);
      };
      waiting.add(start);
      signal?.addEventListener('abort', leave, { once: true });
    });
  return async <Result>(task: () => Promise<Result>, signal?: AbortSignal): Promise<Result> => {
    signal?.throwIfAborted();
    if (free > 0) free -= 1;
    else await takeSlot(signal);
    try {
      return await task();
    } finally {
      const [next] = waiting;
      if (next) {
        waiting.delete(next);
        next();
      } else free += 1;
    }
  };
}

/**
 * Batching: calls for the same key share a run. One that comes during a run waits for the next, so that no answer is older
 * than its question, and a hundred calls at once cost two runs.
 */
export function shareRuns<Result>(work: (key: string) => Promise<Result>): (key: string) => Promise<Result> {
  const enqueue = createKeyedQueue();
  const waiting = new Map<string, Promise<Result>>();
  return (key) => {
    const next =
      waiting.get(key) ??
      enqueue(key, () => {
        waiting.delete(key);
        return work(key);
      });
    waiting.set(key, next);
    return next;
  };
}
