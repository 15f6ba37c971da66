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
