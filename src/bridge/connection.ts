import { SnapshotCache, type FromPage, type PageLook, type ToPage, pack, unpackPieces } from '../shared/wire';
import type { Transport } from './transport';

type Listener = (...payload: unknown[]) => void;

/** The page's end of the IPC connection to the main process: pending requests, event listeners, snapshots. */
export function connect(send: (text: string) => void, applyLook: (look: PageLook) => void) {
  const pending = new Map<number, { resolve: (answer: unknown) => void; reject: (error: unknown) => void }>();
  const listeners = new Map<string, Set<Listener>>();
  const kept = new Map<string, unknown[][]>();
  const snapshots = new SnapshotCache<{ channel: string; payload: unknown }>();
  let lastId = 0;

  const tell = (message: FromPage) => send(pack(message));
  const ask = (describe: (id: number) => FromPage) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId;
      tell(describe(id)); // throws, and so rejects the promise, when an argument cannot be serialized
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
        reportError(error); // an error in one listener must not keep the event from the others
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
        return applyLook(message[1]);
    }
  }

  const transport: Transport = {
    request: <Args extends unknown[], Answer>(channel: string) =>
      ((...args: Args) => ask((id) => ['request', id, channel, args])) as (...args: Args) => Promise<Answer>,
    on: (channel) => (callback) => {
      // A new function each time, because the set would merge two subscriptions of one callback.
      const listener: Listener = (...payload) => (callback as Listener)(...payload);
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
      const missed = kept.get(channel);
      kept.delete(channel);
      // Deferred as a microtask, so that the subscriber already has its unsubscribe function when it is called.
      if (missed) queueMicrotask(() => missed.forEach((payload) => emit(channel, payload)));
      return () => void listeners.get(channel)?.delete(listener);
    },
  };

  return { transport, tell, ask, receive: (pieces: string[]) => receive(unpackPieces(pieces)) };
}

/** Immutable update: copies the record with `added` appended to the text at `path`, and shares all unchanged parts. */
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
