import {
  GrowingStreams,
  type FromPage,
  type PageLook,
  type ToPage,
  pack,
  unpackPieces,
} from '../shared/wire';
import type { Transport } from './transport';

type Listener = (...payload: unknown[]) => void;

/** The page's end of the way to the main process. */
export function connect(send: (text: string) => void, wear: (look: PageLook) => void) {
  const pending = new Map<number, { resolve: (answer: unknown) => void; reject: (error: unknown) => void }>();
  const listeners = new Map<string, Set<Listener>>();
  const kept = new Map<string, unknown[][]>();
  const snapshots = new GrowingStreams<{ channel: string; payload: unknown }>();
  let lastId = 0;

  const tell = (message: FromPage) => send(pack(message));
  const ask = (describe: (id: number) => FromPage) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId;
      tell(describe(id)); // throws, and so rejects, when an argument is no plain data
      pending.set(id, { resolve, reject });
    });

  function settle(id: number, how: 'resolve' | 'reject', value: unknown): void {
    pending.get(id)?.[how](value);
    pending.delete(id);
  }

  function emit(channel: string, payload: unknown[]): void {
    for (const listener of Array.from(listeners.get(channel) ?? [])) {
      try {
        listener(...payload);
      } catch (error) {
        reportError(error); // the other listeners still want to hear of it
      }
    }
  }

  function emitSnapshot(stream: string, snapshot: { channel: string; payload: unknown }): void {
    snapshots.set(stream, snapshot);
    emit(snapshot.channel, [snapshot.payload]);
  }

  function receive(message: ToPage): void {
    switch (message[0]) {
      case 'answer':
        return settle(message[1], 'resolve', message[2]);
      case 'failure':
        return settle(message[1], 'reject', message[2]);
      case 'event':
        return emit(message[1], message[2]);
      case 'kept event': {
        const [, channel, payload] = message;
        if (listeners.get(channel)?.size) return emit(channel, payload);
        kept.set(channel, [...(kept.get(channel) ?? []), payload]);
        return undefined;
      }
      case 'snapshot':
        return emitSnapshot(message[1], { channel: message[2], payload: message[3] });
      case 'growth': {
        const [, stream, path, added] = message;
        const last = snapshots.get(stream);
        if (last) emitSnapshot(stream, { ...last, payload: withText(last.payload, path, added) });
        return undefined;
      }
      case 'look':
        return wear(message[1]);
    }
  }

  const transport: Transport = {
    request: <Args extends unknown[], Answer>(channel: string) =>
      ((...args: Args) => ask((id) => ['request', id, channel, args])) as (...args: Args) => Promise<Answer>,
    on: (channel) => (callback) => {
      const listener: Listener = (...payload) => (callback as Listener)(...payload); // its own for each subscription
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
      const missed = kept.get(channel);
      kept.delete(channel);
      // Later, so that the subscriber has the function to unsubscribe before it is called.
      if (missed) queueMicrotask(() => missed.forEach((payload) => emit(channel, payload)));
      return () => void listeners.get(channel)?.delete(listener);
    },
  };

  return { transport, tell, ask, receive: (pieces: string[]) => receive(unpackPieces(pieces)) };
}

/** A copy of the record with a longer text at `path`; all that did not change is shared with the last one. */
function withText(value: unknown, path: (string | number)[], added: string): unknown {
  if (added === '') return value;
  const [key, ...rest] = path;
  if (key === undefined) return `${String(value)}${added}`;
  const copy = (Array.isArray(value) ? [...value] : { ...(value as object) }) as Record<
    string | number,
    unknown
  >;
  copy[key] = withText(copy[key], rest, added);
  return copy;
}
