import type { DesktopWindow } from '../../platform/desktop/types';
import type { RequestChannel } from '../../shared/channel';
import { FAILURES, errorOf } from '../../shared/failures';

type Handler = (window: DesktopWindow, ...args: unknown[]) => unknown;

const handlers = new Map<string, Handler>();

/**
 * Registers the one handler of a channel; what it returns or throws is what the caller in the page gets. `NoInfer`
 * takes the types from the channel's row alone: a handler that may return null would quietly widen the answer type.
 */
export function handle<Args extends unknown[], Answer>(
  channel: RequestChannel<Args, Answer>,
  handler: (...args: NoInfer<Args>) => NoInfer<Answer> | Promise<NoInfer<Answer>>,
): void {
  handleFrom(channel, (_window, ...args) => handler(...args));
}

/** Like `handle`, for the few handlers that need the window that sent the request. */
export function handleFrom<Args extends unknown[], Answer>(
  channel: RequestChannel<Args, Answer>,
  handler: (window: DesktopWindow, ...args: NoInfer<Args>) => NoInfer<Answer> | Promise<NoInfer<Answer>>,
): void {
  if (handlers.has(channel)) throw new Error(`Channel "${channel}" has a handler already`);
  handlers.set(channel, handler as Handler);
}

/** Runs the handler of a request that arrived from a page. */
export async function answerRequest(
  window: DesktopWindow,
  channel: string,
  args: unknown[],
): Promise<unknown> {
  const handler = handlers.get(channel);
  if (!handler) throw errorOf(FAILURES.notReady);
  return handler(window, ...args);
}
