const IDLE_MS = 30_000;

interface TimedWorker<Answer> {
  /** Resolves with the answer to this request, or with undefined when it would have taken too long. */
  ask(request: unknown): Promise<Answer | undefined>;
}

/**
 * A thread for work on texts that others wrote, which may take it hours: it does one thing after another, and what takes
 * longer than `longestMs` is given up. The thread says anything once it is ready, and then answers each request.
 */
export function makeTimedWorker<Answer>(startThread: () => Worker, longestMs: number): TimedWorker<Answer> {
  let thread: Worker | undefined;
  let last: Promise<unknown> = Promise.resolve();
  let closing: ReturnType<typeof setTimeout> | undefined;

  const stop = () => {
    thread?.terminate();
    thread = undefined;
  };
  const work = async (request: unknown) => {
    clearTimeout(closing);
    let heard: { data: Answer } | undefined;
    try {
      if (!thread) {
        thread = startThread();
        await hearFrom(thread);
      }
      thread.postMessage(request);
      heard = await hearFrom<Answer>(thread, longestMs);
    } finally {
      if (heard) closing = setTimeout(stop, IDLE_MS);
      else stop(); // the next request gets a new one
    }
    return heard?.data;
  };
  return {
    ask(request) {
      const answer = last.then(() => work(request));
      last = answer.catch(() => {});
      return answer;
    },
  };
}

const hearFrom = <Answer>(thread: Worker, withinMs?: number): Promise<{ data: Answer } | undefined> =>
  new Promise((resolve, reject) => {
    thread.onmessage = ({ data }: MessageEvent<Answer>) => resolve({ data });
    thread.onerror = ({ message }) => reject(new Error(message));
    if (withinMs) setTimeout(resolve, withinMs);
  });
