import { setImmediate as nextTurn } from 'node:timers/promises';

import type { ChatMessage } from '../../shared/types/messages';
import { endsWithin } from '../../shared/wait-at-most';

interface Abortable {
  abort(): void;
}

/** One request to the agent of a conversation, from its arrival until its final event is sent. */
export class ActiveChatRun {
  agent: Abortable | undefined;
  /** From the moment when its question is stored until its final message is sent. */
  isBeingAnswered = false;
  liveMessage: ChatMessage | null = null;
  hasFailed = false;
  readonly stop = new AbortController();
  readonly finished: Promise<void>;
  markFinished = () => {};

  constructor(
    readonly sessionId: string,
    /** From a chat app or a task. */
    readonly isUnattended = false,
  ) {
    this.finished = new Promise((resolve) => {
      this.markFinished = resolve;
    });
  }

  /** Aborts only this run, even while it is queued or has no agent yet. */
  abort(): void {
    this.stop.abort();
    this.agent?.abort();
  }

  /** Aborted together with the run. */
  get signal(): AbortSignal {
    return this.stop.signal;
  }
}

/** The queue of runs of each conversation: the first one is active, the others wait for it. */
export class ActiveChatRuns {
  private readonly runs = new Map<string, ActiveChatRun[]>();
  private readonly sideTasks = new Set<{ sessionId: string; stop: AbortController }>();
  /** Set by the queue of messages: whether it sends one as soon as this conversation is idle. */
  hasQueuedMessage = (_sessionId: string): boolean => false;

  /** Adds a run to the queue. Callers use `runInSession` instead. */
  enqueue(sessionId: string, isUnattended = false): ActiveChatRun {
    const run = new ActiveChatRun(sessionId, isUnattended);
    this.runs.set(sessionId, [...this.runsOf(sessionId), run]);
    return run;
  }

  /** Resolves when the runs before this one have finished. */
  async turnOf(run: ActiveChatRun): Promise<void> {
    const first = () => this.runsOf(run.sessionId)[0] ?? run;
    while (first() !== run) await first().finished;
  }

  /** Registers the agent of the active run. It is aborted at once if the run was aborted before. */
  start(sessionId: string, agent: Abortable): ActiveChatRun {
    const run = this.runsOf(sessionId)[0] ?? this.enqueue(sessionId);
    run.agent = agent;
    run.isBeingAnswered = true;
    run.liveMessage = null;
    if (run.signal.aborted) agent.abort();
    return run;
  }

  isActive(sessionId: string): boolean {
    return this.runs.has(sessionId);
  }

  /** Resolves when the conversation has no run left. Returns whether the last one has failed. */
  async whenIdle(sessionId: string): Promise<boolean> {
    let hasFailed = false;
    for (let [run] = this.runsOf(sessionId); run; [run] = this.runsOf(sessionId)) {
      await run.finished;
      hasFailed = run.hasFailed;
    }
    return hasFailed;
  }

  /**
   * The same, but waits also for the queue of messages, which sends the next one in the next turn of the event loop.
   * Resolves at once when the signal is aborted.
   */
  async whenAtRest(sessionId: string, signal?: AbortSignal): Promise<void> {
    const rest = async () => {
      do {
        await this.whenIdle(sessionId);
        await nextTurn();
      } while (this.isActive(sessionId));
    };
    await endsWithin(0, rest(), signal ?? new AbortController().signal);
  }

  /** Whether a message waits for the end of the active run, from the queue, another window or a chat app. */
  isAwaited(sessionId: string): boolean {
    return this.runsOf(sessionId).length > 1 || this.hasQueuedMessage(sessionId);
  }

  isBeingAnswered(sessionId: string): boolean {
    return this.runsOf(sessionId)[0]?.isBeingAnswered ?? false;
  }

  /** Unregisters the agent after its final message. Its run may still have to clean up. */
  release(sessionId: string): void {
    const [run] = this.runsOf(sessionId);
    if (!run) return;
    run.agent = undefined;
    run.isBeingAnswered = false;
  }

  updateLiveMessage(sessionId: string, message: ChatMessage | null): void {
    const [run] = this.runsOf(sessionId);
    if (run) run.liveMessage = message;
  }

  getLiveMessage(sessionId: string): ChatMessage | null {
    return this.runsOf(sessionId)[0]?.liveMessage ?? null;
  }

  /**
   * Runs work outside the queue of a conversation, so that no run waits for it. It is aborted together with the runs.
   */
  async runOutsideQueue<Answer>(
    sessionId: string,
    work: (signal: AbortSignal) => Promise<Answer>,
  ): Promise<Answer> {
    const sideTask = { sessionId, stop: new AbortController() };
    this.sideTasks.add(sideTask);
    try {
      return await work(sideTask.stop.signal);
    } finally {
      this.sideTasks.delete(sideTask);
    }
  }

  /** Aborts the active run, the queued ones and the work outside the queue. Returns whether there was any run. */
  abort(sessionId: string, spared: readonly ActiveChatRun[] = []): boolean {
    const runs = this.runsOf(sessionId).filter((run) => !spared.includes(run));
    for (const sideTask of this.sideTasks) if (sideTask.sessionId === sessionId) sideTask.stop.abort();
    for (const run of runs) run.abort();
    return runs.length > 0;
  }

  /** The same for a person who stops the answer: a question from a chat app that only waits for its turn is spared. */
  stop(sessionId: string): boolean {
    const spared = this.runsOf(sessionId).filter(({ isUnattended }, index) => isUnattended && index > 0);
    return this.abort(sessionId, spared);
  }

  /** Aborts everything. Resolves when all runs have finished, after storing what they have of their answers. */
  async abortAll(): Promise<void> {
    const runs = [...this.runs.values()].flat();
    for (const { sessionId } of [...runs, ...this.sideTasks]) this.abort(sessionId);
    await Promise.all(runs.map(({ finished }) => finished));
  }

  /** Removes only this run from the queue. Calling it twice does no harm. */
  finish(run: ActiveChatRun): void {
    const others = this.runsOf(run.sessionId).filter((other) => other !== run);
    if (others.length > 0) this.runs.set(run.sessionId, others);
    else this.runs.delete(run.sessionId);
    run.markFinished();
  }

  private runsOf(sessionId: string): ActiveChatRun[] {
    return this.runs.get(sessionId) ?? [];
  }
}

export const activeChatRuns = new ActiveChatRuns();

/**
 * The one way to run the agent of a conversation: runs are queued, and a second one waits until the first has finished.
 * A run that is aborted while it waits still gets its turn, with `run.signal` aborted, to send its final event. A
 * request without a conversation is not queued.
 */
export async function runInSession<Answer>(
  sessionId: string | undefined,
  work: (run: ActiveChatRun) => Promise<Answer>,
  { isUnattended = false } = {},
): Promise<Answer> {
  if (!sessionId) return work(new ActiveChatRun(''));
  const run = activeChatRuns.enqueue(sessionId, isUnattended);
  try {
    await activeChatRuns.turnOf(run);
    return await work(run);
  } catch (error) {
    run.hasFailed = true;
    throw error;
  } finally {
    activeChatRuns.finish(run);
  }
}
