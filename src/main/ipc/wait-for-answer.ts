/** The calls that wait for a person, by their ids. Whoever receives the reply calls what stands here with it. */
export type PendingAnswers<Answer> = Map<string, (answer: Answer) => void>;

interface WaitOptions {
  /** Puts the question to the person. */
  ask: () => void;
  timeoutMs: number;
  /** Ends the wait too. */
  signal?: AbortSignal;
}

/** Resolves when the call that waits with this function is over. */
const endings = new WeakMap<object, Promise<unknown>>();

/** The person's answer; undefined when none came. */
export async function waitForAnswer<Answer>(
  pending: PendingAnswers<Answer>,
  callId: string,
  { ask, timeoutMs, signal }: WaitOptions,
): Promise<Answer | undefined> {
  // Endpoints make the ids, and some count anew in each conversation: one answer must not release two calls.
  for (let other = pending.get(callId); other; other = pending.get(callId)) await endings.get(other);
  if (signal?.aborted) return undefined;

  let settle = (_answer?: Answer) => {};
  const answer = new Promise<Answer | undefined>((resolve) => (settle = resolve));
  const giveUp = () => settle();
  const timer = setTimeout(giveUp, timeoutMs);
  signal?.addEventListener('abort', giveUp);
  pending.set(callId, settle);
  endings.set(settle, answer);
  ask();
  try {
    return await answer;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', giveUp);
    pending.delete(callId);
  }
}
