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
