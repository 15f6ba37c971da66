import { isUnreachable, streamChat } from '../../platform/llm';
import { pause } from '../../shared/pause';

/** Between the tries; some eight minutes together. A computer that wakes may have to look for its network for long. */
const PAUSES_S = [2, 3, 5, 10, 20, 40, 60, 60, 60, 60, 60, 60, 60];

/**
 * Like `streamChat`, but tries again for some minutes while the model cannot be reached. Other failures are not
 * repeated. `onWaiting` is told when the wait begins and when it is over.
 */
export async function* streamChatWhenReachable(
  model: Parameters<typeof streamChat>[0],
  context: Parameters<typeof streamChat>[1],
  options: Parameters<typeof streamChat>[2],
  onWaiting: (isWaiting: boolean) => void,
): ReturnType<typeof streamChat> {
  const { signal } = options;
  const pauses = [...PAUSES_S];
  for (let isWaiting = false; ;) {
    let pauseS: number | undefined;
    for await (const event of streamChat(model, context, options)) {
      const isLost = event.type === 'done' && isUnreachable(event.message.errorMessage) && !signal?.aborted;
      pauseS = isLost ? pauses.shift() : undefined;
      if (pauseS !== undefined) break;
      if (isWaiting && !signal?.aborted) onWaiting(false);
      isWaiting = false;
      yield event;
    }
    if (pauseS === undefined) return;
    if (!isWaiting) onWaiting(true);
    isWaiting = true;
    await pause(pauseS * 1000, signal);
  }
}
