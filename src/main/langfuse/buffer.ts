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

/** Queues the events of all traces and sends them in batches. Errors are only logged. */
export class LangfuseBuffer {
  private queue: LangfuseEvent[] = [];
  private flushTimer: NodeJS.Timeout | undefined;
  private client: Pick<LangfuseClient, 'ingest'> | undefined;
  private isFlushing = false;
  private consecutiveFailures = 0;
  private circuitOpenUntil = 0;

  /** Does nothing after the first call: a changed configuration takes effect at the next start of the program. */
  init(config: LangfuseConfig, client: Pick<LangfuseClient, 'ingest'> = new LangfuseClient(config)): void {
    if (this.client) return;
    this.client = client;
    this.startFlushTimer();
    logger.debug('Buffer initialized');
  }

  isInitialized(): boolean {
    return this.client !== undefined;
  }

  getQueueSize(): number {
    return this.queue.length;
  }

  push(event: LangfuseEvent): void {
    if (!this.client) {
      logger.warn('Buffer not initialized, event dropped:', event.type);
      return;
    }
    if (this.queue.length >= QUEUE_HARD_LIMIT) this.queue.shift();
    this.queue.push(event);
    if (this.queue.length >= MAX_BATCH_SIZE) void this.flush();
  }

  /** Sends the oldest events. One request at a time; while it is under way, others wait for the next tick. */
  async flush(): Promise<void> {
    if (!this.client || this.isFlushing || this.queue.length === 0) return;
    if (Date.now() < this.circuitOpenUntil) return;
    this.isFlushing = true;
    const batch = this.queue.splice(0, MAX_BATCH_SIZE);
    try {
      const { errors } = await this.client.ingest(batch);
      this.noteSuccess();
      const refused = new Set(errors.map(({ id }) => id));
      if (refused.size > 0) {
        logger.warn(`${errors.length} events failed, re-queueing`);
        this.putBack(batch.filter(({ id }) => refused.has(id)));
      } else {
        logger.debug(`Sent ${batch.length} events successfully`);
      }
    } catch (error) {
      this.noteFailure(batch, error);
    } finally {
      this.isFlushing = false;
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
    this.circuitOpenUntil = 0;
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
    this.circuitOpenUntil = Date.now() + CIRCUIT_COOLDOWN;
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

/** Starts the shared buffer once tracing is enabled and has its keys. */
export function ensureLangfuseBufferInitialized(config: LangfuseConfig): LangfuseBuffer {
  const buffer = getLangfuseBuffer();
  if (isTracingOn(config)) buffer.init(config);
  return buffer;
}
