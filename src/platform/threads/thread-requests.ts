import { parentPort, type Worker } from 'node:worker_threads';

/** The functions of a worker thread that others may call. Arguments and results are copied between the threads. */
export type Tasks = Record<string, (...args: never[]) => unknown>;

interface Request {
  id: number;
  name: string;
  args: unknown[];
}

type Response = { id: number; result: unknown } | { id: number; failure: ThreadError };

/** An error as it is sent to the other thread. `code` is the library's own error code, such as "SQLITE_CORRUPT". */
export interface ThreadError {
  message: string;
  code?: string;
}

/** Whether a request failed because a SQLite database is damaged or none at all. */
export const isDatabaseDamage = (error: unknown): boolean =>
  /^SQLITE_(?:CORRUPT|NOTADB)/.test((error as Partial<ThreadError>).code ?? '');

interface PendingRequest {
  resolve: (result: never) => void;
  reject: (error: Error) => void;
}

/**
 * Request and response between threads: returns a function that calls a task of the worker, which must offer its tasks
 * with `answerRequests`. When the thread ends, pending and later requests reject. Without a pending request the thread
 * does not keep the process alive.
 */
export function connectThread<Offered extends Tasks>(
  thread: Worker,
  endMessage = 'The thread has ended',
  /** Sees the error of every task that has failed, whoever asked for it. */
  onFailure: (error: Error) => void = () => {},
) {
  const pending = new Map<number, PendingRequest>();
  let lastId = 0;
  let end: Error | undefined;

  const rejectAll = (error: Error) => {
    end ??= error;
    for (const { reject } of pending.values()) reject(end);
    pending.clear();
  };
  thread.on('message', (response: Response) => {
    const request = pending.get(response.id);
    pending.delete(response.id);
    if (pending.size === 0) thread.unref();
    if ('failure' in response) {
      const error = Object.assign(new Error(response.failure.message), response.failure);
      request?.reject(error);
      onFailure(error);
    } else request?.resolve(response.result as never);
  });
  thread.on('error', rejectAll);
  thread.on('exit', () => rejectAll(new Error(endMessage)));
  thread.unref();

  return <Name extends keyof Offered & string>(
    name: Name,
    ...args: Parameters<Offered[Name]>
  ): Promise<Awaited<ReturnType<Offered[Name]>>> =>
    new Promise((resolve, reject) => {
      if (end) return reject(end);
      const id = ++lastId;
      thread.postMessage({ id, name, args } satisfies Request); // throws, and so rejects, for what cannot be copied
      pending.set(id, { resolve, reject });
      thread.ref();
    });
}

/** The worker's end of `connectThread`. An asynchronous task does not hold up the requests after it. */
export function answerRequests(tasks: Tasks): void {
  const answer = async ({ id, name, args }: Request): Promise<Response> => {
    try {
      return { id, result: await tasks[name]?.(...(args as never[])) };
    } catch (error) {
      const { message, code } = error as ThreadError;
      return { id, failure: { message, code } };
    }
  };
  parentPort?.on('message', (request: Request) => {
    void answer(request).then((response) => parentPort?.postMessage(response));
  });
}
