import { pause } from '../../../shared/pause';
import { startStopwatch, type Stopwatch } from '../../../shared/stopwatch';
import { messageOf } from '../../../shared/values';
import { log } from '../../logging/logger';
import { loadTelegramOffset, saveTelegramOffset } from '../telegram-offset-store';
import type { TelegramTransport } from './telegram-transport';
import type { TelegramUpdate } from './telegram-types';

/** Server-side wait of one poll. Some network proxies cut a connection that is silent for longer than 5 seconds. */
const POLL_TIMEOUT_SEC = 3;
const MAX_PAUSE_MS = 60_000;
/** Error code for two simultaneous polls. It passes by itself when the other poll was that of a stopped process. */
const CONFLICT = 409;
const CONFLICT_GRACE_MS = 15_000;

const logger = log.scope('channels');

type Refusal = NonNullable<TelegramTransport['refusal']>;

interface PollingOptions {
  transport: TelegramTransport;
  botId: string;
  /** Resolves when the update may be confirmed; Telegram forgets it then. */
  onUpdate: (update: TelegramUpdate) => Promise<void>;
  /** Called after every poll, with what was wrong with it. */
  onPolled: (problem?: string) => void;
}

/** Long polling for one bot. Keeps the offset of the next update in the vault. */
export class TelegramPolling {
  /** The id of the next update to ask for. */
  private offset = 0;
  private vaultPath = '';
  private taking = Promise.resolve();
  private saving = Promise.resolve();

  constructor(private readonly options: PollingOptions) {}

  /** Continues where the vault's bot has stopped. Without a vault, the position is not stored. */
  async load(vaultPath: string): Promise<void> {
    this.vaultPath = vaultPath;
    if (vaultPath) this.offset = await loadTelegramOffset(vaultPath, this.options.botId);
  }

  /** Resolves when the updates of the last poll are stored, and the position after them. */
  async saved(): Promise<void> {
    await this.taking;
    await this.saving;
  }

  /** Polls until the signal is aborted: no failure and no refusal ends it. */
  async run(signal: AbortSignal): Promise<void> {
    let failures = 0;
    let sinceConflict: Stopwatch | undefined;
    while (!signal.aborted) {
      const elapsed = startStopwatch();
      const { problem, isEmpty } = await this.poll(signal);
      if (signal.aborted) return;
      sinceConflict = problem?.code === CONFLICT ? (sinceConflict ?? elapsed) : undefined;
      const mayPass = sinceConflict !== undefined && sinceConflict() < CONFLICT_GRACE_MS;
      // For a server that answers at once instead of waiting for updates.
      let pauseMs = isEmpty ? POLL_TIMEOUT_SEC * 1000 - elapsed() : 0;
      if (problem && !mayPass) {
        failures += 1;
        logger.error(`[telegram] getUpdates 失败，第 ${failures} 次退避重试`);
        pauseMs = Math.min(MAX_PAUSE_MS, 1000 * 2 ** Math.min(failures, 6));
      } else if (!problem) failures = 0;
      if (!mayPass) this.options.onPolled(problem?.description);
      if (pauseMs > 0) await pause(pauseMs, signal);
    }
  }

  private async poll(signal: AbortSignal): Promise<{ problem?: Refusal; isEmpty: boolean }> {
    const { transport } = this.options;
    try {
      const updates = await transport.getUpdates(this.offset, POLL_TIMEOUT_SEC, signal);
      const last = updates.at(-1);
      if (last && !signal.aborted) {
        this.taking = this.take(updates, last.update_id + 1);
        await this.taking;
      }
      // Telegram has forgotten all before the offset by now. One that is too high, e.g. of another bot, would hide all others.
      if (!last && !transport.refusal) this.offset = 0;
      return { problem: transport.refusal, isEmpty: !last };
    } catch (error) {
      return { problem: { description: messageOf(error) }, isEmpty: true };
    }
  }

  private async take(updates: TelegramUpdate[], nextOffset: number): Promise<void> {
    await Promise.all(updates.map(this.options.onUpdate));
    this.offset = nextOffset;
    if (this.vaultPath) this.saving = saveTelegramOffset(this.vaultPath, nextOffset, this.options.botId);
  }
}
