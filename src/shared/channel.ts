/**
 * A typed IPC channel. At run time it is only a name; arguments and answer are a phantom type on it, so that the
 * compiler keeps the handler in the main process and the member of the bridge object in step.
 */
export type RequestChannel<Args extends unknown[] = never[], Answer = unknown> = string & {
  __request: (...args: Args) => Answer;
};
export type EventChannel<Payload = never> = string & { __event: (payload: Payload) => void };

export const request = <Args extends unknown[], Answer>(name: string) => name as RequestChannel<Args, Answer>;
export const event = <Payload = void>(name: string) => name as EventChannel<Payload>;
