import { pause } from '../../shared/pause';
import { NEVER, startStopwatch } from '../../shared/stopwatch';
import { createTaskQueue } from '../../shared/task-queue';

/** Rate limit: runs tasks one after another, with a minimum time between the starts of two. */
export class SendThrottler {
  private readonly enqueue = createTaskQueue();
  private sinceLastStart = NEVER;
  private unfinished = 0;

  constructor(private readonly minIntervalMs = 300) {}

  /** How many tasks are running or waiting. */
  get tasks(): number {
    return this.unfinished;
  }

  async run<Result>(task: () => Promise<Result>): Promise<Result> {
    this.unfinished += 1;
    try {
      return await this.enqueue(async () => {
        const early = this.minIntervalMs - this.sinceLastStart();
        if (early > 0) await pause(early);
        this.sinceLastStart = startStopwatch();
        return task();
      });
    } finally {
      this.unfinished -= 1;
    }
  }
}
