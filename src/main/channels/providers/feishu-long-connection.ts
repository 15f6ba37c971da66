import type { WSClient } from '@larksuiteoapi/node-sdk';

import { hideSecrets } from '../../../platform/http';
import { FAILURES, errorOf } from '../../../shared/failures';
import { messageOf } from '../../../shared/values';
import { endsWithin } from '../../../shared/wait-at-most';
import type { FeishuEvent } from './feishu-event';

interface LongConnectionOptions {
  appId: string;
  appSecret: string;
  server: string;
  /** The event is acknowledged when this resolves. Without that it is sent again after 3 seconds. */
  onEvent: (event: FeishuEvent) => Promise<void>;
  onChange: (change: ConnectionChange) => void;
}

/** "lost": the client is reconnecting. "closed": it has given up. */
export type ConnectionChange = { is: 'open' } | { is: 'lost' | 'closed'; cause: string };

/** Timeout, because without a network the client reports nothing and retries every two minutes. */
const OPEN_TIMEOUT_MS = 15_000;
/** Shorter than the time between two pings; without it the client never notices a dead connection. */
const PING_TIMEOUT_S = 10;

/** The WebSocket over which Feishu delivers events. The platform's client library reconnects it. */
export class LongConnection {
  private client?: WSClient;
  private isClosed = false;
  private readonly closing = new AbortController();

  constructor(private readonly options: LongConnectionOptions) {}

  /** Rejects when the connection does not open in time; it has to be closed then. */
  async open(): Promise<void> {
    const sdk = await import('@larksuiteoapi/node-sdk'); // takes half a second, so only when a bot starts
    if (this.isClosed) return;
    const { appId, appSecret, server, onEvent, onChange } = this.options;
    let problem = 'no answer';
    const error = (...texts: unknown[]) => {
      problem = texts.filter((text) => text !== '[ws]').join(' ');
    };
    const logger = { error, warn: () => {}, info: () => {}, debug: () => {}, trace: () => {} };
    const eventDispatcher = new sdk.EventDispatcher({ logger }).register({
      'im.message.receive_v1': (event: FeishuEvent['event']) => onEvent({ type: 'event', event }),
    });
    const tell = (change: ConnectionChange) => {
      if (!this.isClosed) onChange(change);
    };

    const opened = new Promise<void>((resolve, reject) => {
      this.closing.signal.addEventListener('abort', () => resolve());
      this.client = new sdk.WSClient({
        appId,
        appSecret,
        domain: server,
        logger,
        wsConfig: { pingTimeout: PING_TIMEOUT_S },
        handshakeTimeoutMs: OPEN_TIMEOUT_MS,
        onReady: resolve,
        onError: (failure) => {
          const cause = hideSecrets(reasonIn(messageOf(failure)), [appSecret]);
          reject(new Error(cause, { cause: failure }));
          tell({ is: 'closed', cause });
        },
        onReconnecting: () => tell({ is: 'lost', cause: 'The long connection was lost, reconnecting' }),
        onReconnected: () => tell({ is: 'open' }),
      });
    });
    opened.catch(() => {}); // it may fail before start() has returned; it is reported below
    await this.client?.start({ eventDispatcher });
    if (!(await endsWithin(OPEN_TIMEOUT_MS, opened))) {
      throw errorOf(FAILURES.noLongConnection, { reason: problem });
    }
  }

  close(): void {
    this.isClosed = true;
    this.closing.abort();
    try {
      this.client?.close({ force: true });
    } catch {
      // It is not used any more.
    }
  }
}

/** What Feishu says, without the names and codes that its client library puts before it. */
const reasonIn = (problem: string): string => /\bmsg=([^]+)$/.exec(problem)?.[1] ?? problem;
