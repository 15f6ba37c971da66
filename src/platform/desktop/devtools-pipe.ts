import type { Readable, Writable } from 'node:stream';

import { tryTo } from '../../shared/values';

/** A session of the DevTools protocol with the browser itself, a page, or a frame that runs in its own process. */
export interface DevtoolsSession {
  /** Rejects when the browser refuses, and when the page or the browser ends first. */
  send<Answer = unknown>(method: string, params?: object): Promise<Answer>;
  /** Sends a command without waiting for its answer. */
  tell(method: string, params?: object): void;
  on<Params>(event: string, listener: (params: Params) => void): void;
}

export interface DevtoolsPipe extends DevtoolsSession {
  session(sessionId: string): DevtoolsSession;
}

interface Message {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
  sessionId?: string;
}

interface PendingCall {
  sessionId: string | undefined;
  resolve: (answer: unknown) => void;
  reject: (error: Error) => void;
}

/** A DevTools protocol client over the browser's debugging pipe: JSON messages, each terminated by a zero byte. */
export function openDevtoolsPipe(toBrowser: Writable, fromBrowser: Readable): DevtoolsPipe {
  const pending = new Map<number, PendingCall>();
  const listeners = new Map<string, ((params: never) => void)[]>();
  let lastId = 0;

  const post = (id: number, method: string, params: object | undefined, sessionId: string | undefined) =>
    void toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);

  const rejectPending = (sessionId: string | undefined, reason: string) => {
    for (const [id, call] of pending) {
      if (sessionId !== undefined && call.sessionId !== sessionId) continue;
      pending.delete(id);
      call.reject(new Error(reason));
    }
  };

  const removeSession = (sessionId: string) => {
    rejectPending(sessionId, 'The page has gone');
    for (const key of listeners.keys()) if (key.startsWith(`${sessionId} `)) listeners.delete(key);
  };

  const handleMessage = ({ id, result, error, method, params, sessionId = '' }: Message) => {
    if (id === undefined) {
      for (const listener of listeners.get(`${sessionId} ${method}`) ?? []) listener(params as never);
      if (method === 'Target.detachedFromTarget') removeSession((params as { sessionId: string }).sessionId);
      return;
    }
    const call = pending.get(id);
    pending.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  };

  const session = (sessionId?: string): DevtoolsSession => ({
    send: <Answer>(method: string, params?: object) =>
      new Promise<Answer>((resolve, reject) => {
        if (toBrowser.destroyed) return reject(new Error('The browser has ended'));
        pending.set(++lastId, { sessionId, resolve: resolve as (answer: unknown) => void, reject });
        post(lastId, method, params, sessionId);
      }),
    tell: (method, params) => post(++lastId, method, params, sessionId),
    on(event, listener) {
      const key = `${sessionId ?? ''} ${event}`;
      listeners.set(key, [...(listeners.get(key) ?? []), listener]);
    },
  });

  let pieces: Buffer[] = []; // buffer for a message that is still incomplete
  fromBrowser.on('data', (data: Buffer) => {
    let from = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, from)) {
      const bytes = Buffer.concat([...pieces, data.subarray(from, end)]);
      pieces = [];
      from = end + 1;
      const message = tryTo(() => JSON.parse(bytes.toString()) as Message); // fails above the longest possible string
      if (message) handleMessage(message);
    }
    if (from < data.length) pieces.push(data.subarray(from));
  });
  const end = () => {
    toBrowser.destroy();
    rejectPending(undefined, 'The browser has ended');
  };
  fromBrowser.on('close', end);
  fromBrowser.on('error', end);
  toBrowser.on('error', end); // a write after the browser has exited

  return { ...session(), session };
}
