/*
 * Sends a batch of events to the server as one POST request and returns its answer, or throws an
 * error with a readable message. `ingest` is the entry: it skips empty batches and turns whatever
 * `post` throws into one logged error. `post` signs the request, leaves out images, and accepts
 * only status 207 with a list of errors. Nothing is retried here; the buffer decides that from the
 * answer or the error.
 */
import { failureMessage, followWithinSite, hideSecrets } from '../../platform/http';
import type { LangfuseConfig } from '../../shared/types/settings';
import { isRecord } from '../../shared/values';
import { log } from '../logging/logger';
import type { IngestionAnswer, LangfuseEvent } from './types';

const logger = log.scope('langfuse');

/** Request timeout: only one request runs at a time, so a server that never responds would block all others. */
const TIMEOUT_MS = 30_000;

/** HTTP client for the ingestion endpoint of a Langfuse server. */
export class LangfuseClient {
  /**
   * Without a slash at the end, as the path is appended with its own.
   */
  private readonly host: string;
  private readonly authHeader: string;

  constructor(
    private readonly config: Pick<LangfuseConfig, 'host' | 'publicKey' | 'secretKey'>,
    private readonly timeoutMs = TIMEOUT_MS,
  ) {
    this.host = config.host.replace(/\/$/, '');
    this.authHeader = `Basic ${Buffer.from(`${config.publicKey}:${config.secretKey}`).toString('base64')}`;
  }

  async ingest(events: readonly LangfuseEvent[]): Promise<IngestionAnswer> {
    if (events.length === 0) return { successes: [], errors: [] };
    try {
      const answer = await this.post({ batch: events });
      // Refused events are no exception: the answer goes back to the caller, which reads from it
      // what to send again.
      if (answer.errors.length > 0) logger.error('Partial errors:', answer.errors);
      return answer;
    } catch (error) {
      const failure = new Error(failureMessage(error));
      logger.error('Ingest request failed:', failure);
      throw failure;
    }
  }

  private async post(body: object): Promise<IngestionAnswer> {
    // The timeout starts here and is shared by every fetch with this request, so redirects do not
    // extend it.
    const request: RequestInit = {
      method: 'POST',
      redirect: 'manual',
      headers: { 'Content-Type': 'application/json', Authorization: this.authHeader },
      body: JSON.stringify(body, withoutImages),
      signal: AbortSignal.timeout(this.timeoutMs),
    };
    const address = `${this.host}/api/public/ingestion`;
    const response = await followWithinSite(address, (url) => fetch(url, request));
    if (response.status !== 207) {
      // Servers may quote the keys, and the text is logged.
      const { publicKey, secretKey } = this.config;
      const keys = [this.authHeader.slice('Basic '.length), secretKey, publicKey];
      // The keys are hidden before the text is cut, or a key across the cut would stay in part. An
      // unreadable body counts as empty.
      const reason = snippetOf(hideSecrets(await response.text().catch(() => ''), keys));
      throw new Error(`Langfuse ingestion failed: ${response.status} ${response.statusText} ${reason}`);
    }
    const answer: unknown = await response.json();
    if (!isIngestionAnswer(answer)) throw new Error('Langfuse ingestion failed: unexpected answer');
    return answer;
  }
}

/** JSON replacer that drops image data, because the server refuses batches of many megabytes. */
const withoutImages = (_key: string, value: unknown): unknown =>
  isRecord(value) && value.type === 'image' ? '[image]' : value;

/**
 * Looks only at `errors`, the one list that the buffer uses.
 */
const isIngestionAnswer = (answer: unknown): answer is IngestionAnswer =>
  isRecord(answer) && Array.isArray(answer.errors);

function snippetOf(text: string): string {
  // A whole error page would fill the log and say little, so a fixed text replaces it.
  if (/<html|<!doctype/i.test(text)) return '(HTML error page — upstream gateway/tunnel likely down)';
  return text.slice(0, 200) || 'empty body';
}
