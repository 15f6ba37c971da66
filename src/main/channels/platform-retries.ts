import type { ChannelPlatform } from '../../shared/types/im-channels';

const FIRST_PAUSE_MS = 5_000;
const LONGEST_PAUSE_MS = 5 * 60_000;

/** Exponential backoff for what has failed with a platform, e.g. because the network came up later than the program. */
export class PlatformRetries {
  private readonly retries = new Map<ChannelPlatform, { pauseMs: number; timer?: NodeJS.Timeout }>();

  constructor(private readonly retry: (platform: ChannelPlatform) => void) {}

  schedule(platform: ChannelPlatform): void {
    const earlier = this.retries.get(platform);
    if (earlier?.timer) return;
    const pauseMs = earlier ? Math.min(earlier.pauseMs * 2, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS;
    const retry = { pauseMs, timer: setTimeout(() => this.run(platform), pauseMs) };
    this.retries.set(platform, retry);
  }

  private run(platform: ChannelPlatform): void {
    const { pauseMs = FIRST_PAUSE_MS } = this.retries.get(platform) ?? {};
    this.retries.set(platform, { pauseMs });
    this.retry(platform);
  }

  /** Cancels the timer and resets the backoff. */
  cancel(platform: ChannelPlatform): void {
    clearTimeout(this.retries.get(platform)?.timer);
    this.retries.delete(platform);
  }

  cancelAll(): void {
    for (const platform of this.retries.keys()) this.cancel(platform);
  }
}
