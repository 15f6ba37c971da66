import { FAILURES, textOf } from '../../shared/failures';
import { startStopwatch } from '../../shared/stopwatch';
import type {
  ChannelConfig,
  ChannelPlatform,
  ChannelStatus,
  ChannelTestResult,
} from '../../shared/types/im-channels';
import { messageOf } from '../../shared/values';
import type { InboundMessage, MessageTarget, OutboundMessage, Reaction } from './types';

export type OnInbound = (message: InboundMessage) => void;
type StatusListener = (status: ChannelStatus) => void;

/**
 * One bot on one platform: its connection state, counters and status listeners. A platform adds how credentials are
 * checked, how messages are received (`listen`) and how they are sent.
 */
export abstract class BaseChannel {
  abstract readonly platform: ChannelPlatform;
  /** Whether the bot receives messages. */
  abstract readonly inboundSupported: boolean;

  private state: ChannelStatus['state'] = 'disconnected';
  private lastError?: string;
  private connectedAt?: number;
  private inboundCount = 0;
  private outboundCount = 0;
  private readonly listeners = new Set<StatusListener>();
  private connection?: AbortController;

  constructor(
    protected config: ChannelConfig,
    protected readonly onMessage: OnInbound,
  ) {}

  /**
   * Stores a message until it is answered. Only then may the platform learn that it has arrived, because it does not
   * deliver it a second time. Set by the manager.
   */
  onArrival: (message: InboundMessage) => Promise<void> = async () => {};

  abstract send(message: OutboundMessage): Promise<string | undefined>;
  /** Never rejects. */
  abstract validateCredentials(): Promise<ChannelTestResult>;

  /** Shows that somebody is typing. */
  typing?(target: MessageTarget): Promise<void>;

  /**
   * Receives messages until the signal is aborted. Has to call `setState('connected')` once the listener works.
   */
  protected async listen(_signal: AbortSignal): Promise<void> {
    this.setState('connected');
  }

  /** Resolves when the listener is closed. */
  protected async stopListening(): Promise<void> {}

  /** Credentials that are refused put the channel into the state "error"; that is no rejection. */
  async connect(): Promise<void> {
    this.connection?.abort();
    const connection = new AbortController();
    this.connection = connection;
    const { signal } = connection;
    this.setState('connecting');
    const checked = await unlessAborted(this.validateCredentials(), signal);
    if (!checked) return;
    if (!checked.success) return this.setState('error', checked.message);
    await unlessAborted(this.listen(signal), signal);
  }

  async disconnect(): Promise<void> {
    this.cancelConnecting();
    await this.stopListening();
    this.setState('disconnected');
  }

  /** Aborts a connection attempt, so that `connect` resolves without waiting for its requests. */
  cancelConnecting(): void {
    this.connection?.abort();
  }

  /** Whether a channel in the state "error" is still trying to receive messages. */
  get isRecovering(): boolean {
    return false;
  }

  /** Applies a changed access list to a running channel. Credentials wait for the next start. */
  setOptions(options: ChannelConfig['options']): void {
    this.config = { ...this.config, options };
  }

  /** Whether the sender is still on the access list, checked after the message has waited in a queue. */
  admits(_message: InboundMessage): boolean {
    return true;
  }

  async react(_target: MessageTarget, _reaction: Reaction): Promise<void> {}

  /** Resolves with the id of the message that later edits should target, or with nothing when the edit failed. */
  async editMessage(
    _target: MessageTarget,
    _message: OutboundMessage,
    _finalize: boolean,
  ): Promise<string | undefined> {
    return undefined;
  }

  getState(): ChannelStatus['state'] {
    return this.state;
  }

  getStatus(): ChannelStatus {
    return {
      platform: this.platform,
      state: this.state,
      ...(this.lastError !== undefined && { error: this.lastError }),
      ...(this.connectedAt !== undefined && { connectedAt: this.connectedAt }),
      inboundCount: this.inboundCount,
      outboundCount: this.outboundCount,
      inboundSupported: this.inboundSupported,
    };
  }

  /** Entering "error" notifies every time, because the message may be another one. */
  setState(next: ChannelStatus['state'], error?: string): void {
    if (next === this.state && next !== 'error') return;
    this.state = next;
    this.connectedAt = next === 'connected' ? Date.now() : undefined;
    if (next === 'error') this.lastError = error;
    if (next === 'connected') this.lastError = undefined;
    this.notify();
  }

  /** Counts a delivered message and hands it on. Resolves when it is stored. */
  protected async receive(message: InboundMessage | undefined): Promise<void> {
    if (!message) return;
    this.countInbound();
    await this.handOn(message);
  }

  protected handOn(message: InboundMessage): Promise<void> {
    const stored = this.onArrival(message);
    this.onMessage(message);
    return stored;
  }

  countInbound(): void {
    this.inboundCount += 1;
  }

  countOutbound(): void {
    this.outboundCount += 1;
  }

  onStatusChange(listener: StatusListener): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  notify(): void {
    for (const listener of this.listeners) listener(this.getStatus());
  }

  /** Trimmed, because pasted credentials often have blanks or a line break around them. */
  protected credential(name: string): string {
    return credentialOf(this.config, name);
  }
}

export function credentialOf({ credentials }: ChannelConfig, name: string): string {
  const stored: unknown = credentials?.[name];
  return typeof stored === 'string' ? stored.trim() : '';
}

/** Measures the latency of a credential check, and converts a rejection into a failed result. */
export async function timeCheck(
  check: () => Promise<{ success: boolean; message: string }>,
  successMessage = (latencyMs: number, _message: string): string =>
    textOf(FAILURES.botConnected, { n: latencyMs }),
): Promise<ChannelTestResult> {
  const elapsed = startStopwatch();
  try {
    const { success, message } = await check();
    if (!success) return { success, message };
    const latencyMs = elapsed();
    return { success, message: successMessage(latencyMs, message), latencyMs };
  } catch (error) {
    return { success: false, message: messageOf(error) };
  }
}

/** Resolves with nothing as soon as the signal is aborted. */
function unlessAborted<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result | undefined> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) resolve(undefined);
    signal.addEventListener('abort', () => resolve(undefined), { once: true });
    work.then((result) => resolve(signal.aborted ? undefined : result), reject);
  });
}
