import type { EventChannel, RequestChannel } from '../shared/channel';

/** The IPC transport under the bridge object: requests from a page to the main process, and events back. */
export interface Transport {
  /** Arguments and answers keep their types, `undefined` included. The promise rejects when the handler throws. */
  request: <Args extends unknown[], Answer>(
    channel: RequestChannel<Args, Answer>,
  ) => (...args: Args) => Promise<Answer>;
  /** Subscribes to an event. The returned function ends only this subscription, not others of the same callback. */
  on: <Payload>(channel: EventChannel<Payload>) => (callback: (payload: Payload) => void) => () => void;
}
