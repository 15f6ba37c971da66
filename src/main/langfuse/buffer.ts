import { NEVER, startStopwatch } from '../../shared/stopwatch';
import type { LangfuseConfig } from '../../shared/types/settings';
import { log } from '../logging/logger';
import { LangfuseClient } from './client';
import type { LangfuseEvent } from './types';

const logger = log.scope('langfuse');

const FLUSH_INTERVAL = 5000;
const MAX_BATCH_SIZE = 50;
/** Circuit breaker: after so many failures in a row nothing is sent for a while, to not keep trying a dead server. */
const CIRCUIT_THRESHOLD = 5;
const CIRCUIT_COOLDOWN = 60_000;
const QUEUE_HARD_LIMIT = 200;

type IngestClient = Pick<LangfuseClient, 'ingest'>;

/** Queues the events of all traces and sends them in batches. Errors are only logged. */
export class LangfuseBuffer {
  private queue: LangfuseEvent[] = [];
  /** Refused once and sent again. A second refusal is final, or a full batch of such events would block all others. */
  private readonly repeated = new WeakSet<LangfuseEvent>();
  private flushTimer: NodeJS.Timeout | undefined;
  private client: IngestClient | undefined;
  /** The account of the client: a changed one needs another client. */
  private account = '';
  /** The client that has a request under way. */
  private busyClient: IngestClient | undefined;
  private consecutiveFailures = 0;
  /** Since the last failure of too many. */
  private sinceBroken = NEVER;

  /** Called for every trace. A changed server or key takes effect at once, and gets what is still queued. */
  init(config: LangfuseConfig, client?: IngestClient): void {
    const account = JSON.stringify([config.host, config.publicKey, config.secretKey]);
    if (this.client && account === this.account) return;
    this.account = account;
    this.client = client ?? new LangfuseClient(config);
    this.consecutiveFailures = 0;
    this.sinceBroken = NEVER;
    this.startFlushTimer();
    logger.debug('Buffer initialized');
  }

  /** Drops what is queued: the person has switched tracing off and expects that nothing more is sent. */
  discard(): void {
    clearInterval(this.flushTimer);
    this.client = undefined;
    this.queue = [];
  }

  isInitialized(): boolean {
    return this.client !== undefined;
  }

  getQueueSize(): number {
    return this.queue.length;
  }

  push(event: LangfuseEvent): void {
    if (!this.client) {
      logger.debug('Buffer not initialized, event dropped:', event.type);
      return;
    }
    if (this.queue.length >= QUEUE_HARD_LIMIT) this.queue.shift();
    this.queue.push(event);
    if (this.queue.length >= MAX_BATCH_SIZE) void this.flush();
  }

  /** Sends the oldest events. One request at a time; while it is under way, others wait for the next tick. */
  async flush(): Promise<void> {
    const { client } = this;
    if (!client || this.busyClient === client || this.queue.length === 0) return;
    if (this.sinceBroken() < CIRCUIT_COOLDOWN) return;
    this.busyClient = client;
    const batch = this.queue.splice(0, MAX_BATCH_SIZE);
    try {
      const { errors } = await client.ingest(batch);
      if (client !== this.client) return;
      this.noteSuccess();
      const refused = new Set(errors.map(({ id }) => id));
      if (refused.size > 0) {
        logger.warn(`${errors.length} events failed, re-queueing`);
        const failed = batch.filter((event) => refused.has(event.id) && !this.repeated.has(event));
        for (const event of failed) this.repeated.add(event);
        this.putBack(failed);
      } else {
        logger.debug(`Sent ${batch.length} events successfully`);
      }
    } catch (error) {
      if (client === this.client) this.noteFailure(batch, error);
      else if (this.client) this.putBack(batch); // for the client that replaced it
    } finally {
      if (this.busyClient === client) this.busyClient = undefined;
    }
  }

  startFlushTimer(): void {
    clearInterval(this.flushTimer);
    this.flushTimer = setInterval(() => void this.flush(), FLUSH_INTERVAL);
    this.flushTimer.unref();
  }

  async destroy(): Promise<void> {
    clearInterval(this.flushTimer);
    await this.flush();
    this.client = undefined;
    logger.debug('Buffer destroyed');
  }

  private noteSuccess(): void {
    if (this.consecutiveFailures > 0) {
      logger.info(`Recovered after ${this.consecutiveFailures} consecutive failures`);
    }
    this.consecutiveFailures = 0;
    this.sinceBroken = NEVER;
  }

  private noteFailure(batch: LangfuseEvent[], error: unknown): void {
    this.consecutiveFailures += 1;
    if (this.consecutiveFailures < CIRCUIT_THRESHOLD) {
      logger.error('Flush failed, re-queueing events:', error);
      this.putBack(batch);
      return;
    }
    if (this.consecutiveFailures === CIRCUIT_THRESHOLD) {
      const failures = `Langfuse unreachable after ${this.consecutiveFailures} consecutive failures`;
      const pause = `circuit open for ${CIRCUIT_COOLDOWN / 1000}s (will auto-probe on expiry)`;
      logger.warn(`${failures}, ${pause}`);
    }
    this.sinceBroken = startStopwatch();
    logger.debug(`Dropping ${batch.length} events while circuit open`);
  }

  /** To the head of the queue, so that it stays in order. */
  private putBack(events: LangfuseEvent[]): void {
    if (this.queue.length + events.length > QUEUE_HARD_LIMIT) {
      logger.warn('Queue exceeded hard limit, dropping oldest events');
      this.queue.splice(0, events.length);
    }
    this.queue.unshift(...events);
  }
}

let shared: LangfuseBuffer | undefined;

/** The one buffer of the process. */
export const getLangfuseBuffer = (): LangfuseBuffer => (shared ??= new LangfuseBuffer());

export const isTracingOn = ({ enabled, publicKey, secretKey }: LangfuseConfig): boolean =>
  enabled && publicKey !== '' && secretKey !== '';

/** Starts the shared buffer once tracing is enabled and has its keys, and stops it when that ends. */
export function ensureLangfuseBufferInitialized(config: LangfuseConfig): LangfuseBuffer {
  const buffer = getLangfuseBuffer();
  if (isTracingOn(config)) buffer.init(config);
  else buffer.discard();
  return buffer;
}
