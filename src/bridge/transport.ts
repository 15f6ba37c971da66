import type { EventChannel, RequestChannel } from '../shared/channel';

/** Carries calls from a page to the main process and events back; the members of the bridge object stand on it. */
export interface Transport {
  /** Arguments and answer arrive as they were given, a missing one missing; a throwing handler rejects the call. */
  request: <Args extends unknown[], Answer>(
    channel: RequestChannel<Args, Answer>,
  ) => (...args: Args) => Promise<Answer>;
  /** Each subscription is its own, even of the same callback; what it answers ends just this one. */
  on: <Payload>(channel: EventChannel<Payload>) => (callback: (payload: Payload) => void) => () => void;
}
