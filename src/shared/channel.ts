/**
 * A channel is its name; what travels on it rides along as a type that only the compiler sees, so that the
 * handler in the main process and the member in the page cannot drift apart.
 */
export type RequestChannel<Args extends unknown[] = never[], Answer = unknown> = string & {
  __request: (...args: Args) => Answer;
};
export type EventChannel<Payload = never> = string & { __event: (payload: Payload) => void };

export const request = <Args extends unknown[], Answer>(name: string) => name as RequestChannel<Args, Answer>;
export const event = <Payload = void>(name: string) => name as EventChannel<Payload>;
