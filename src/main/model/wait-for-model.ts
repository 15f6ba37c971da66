import { EndpointBusy, isUnreachable, type streamChat } from '../../platform/llm';
import { pause } from '../../shared/pause';
import { messageOf } from '../../shared/values';

/** Between the tries while there is no network. A computer that wakes may have to look for it for long. */
const PAUSES_S = [2, 3, 5, 10, 20, 40, 60];
/** The same while the endpoint refuses calls, where it names no time. */
const BUSY_PAUSE_MS = 20_000;
/** At most this much is added by chance: what was refused in the same second would be refused together again. */
const SPREAD_MS = 30_000;
const MAX_WAIT_MS = 8 * 60_000;

/** How long to wait after each failure of one call; undefined when that failure is final, or the time is used up. */
function planPauses(maxWaitMs = MAX_WAIT_MS): (error: unknown) => number | undefined {
  const pauses = [...PAUSES_S];
  let waitedMs = 0;
  return (error) => {
    let pauseMs: number;
    if (error instanceof EndpointBusy) {
      pauseMs = (error.retryAfterMs ?? BUSY_PAUSE_MS) + Math.random() * SPREAD_MS;
    } else if (isUnreachable(messageOf(error))) {
      pauseMs = 1000 * ((pauses.length > 1 ? pauses.shift() : pauses[0]) ?? 0);
    } else return undefined;
    waitedMs += pauseMs;
    return waitedMs > maxWaitMs ? undefined : pauseMs;
  };
}

export interface Waiting {
  /** Told when the wait begins and when it is over. */
  onWaiting?: (isWaiting: boolean) => void;
  maxWaitMs?: number;
}

/**
 * Streams the answer of a model call, and calls again for some minutes while the model cannot be reached, or refuses calls
 * because it has too many. Other failures are not repeated.
 */
export async function* streamChatPatiently(
  call: () => ReturnType<typeof streamChat>,
  signal?: AbortSignal,
  { onWaiting = () => {}, maxWaitMs }: Waiting = {},
): ReturnType<typeof streamChat> {
  const pauseAfter = planPauses(maxWaitMs);
  for (let isWaiting = false; ;) {
    let pauseMs: number | undefined;
    for await (const event of call()) {
      const error = event.type === 'done' && (event.busy ?? event.message.errorMessage);
      pauseMs = error && !signal?.aborted ? pauseAfter(error) : undefined;
      if (pauseMs !== undefined) break;
      if (isWaiting && !signal?.aborted) onWaiting(false);
      isWaiting = false;
      yield event;
    }
    if (pauseMs === undefined) return;
    if (!isWaiting) onWaiting(true);
    isWaiting = true;
    await pause(pauseMs, signal);
  }
}

/** The same for a question that is answered as a whole. */
export async function askPatiently<Answer>(ask: () => Promise<Answer>, signal: AbortSignal): Promise<Answer> {
  const pauseAfter = planPauses();
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      const pauseMs = signal.aborted ? undefined : pauseAfter(error);
      if (pauseMs === undefined) throw error;
      await pause(pauseMs, signal);
    }
  }
}
