import type { ChatMessage } from '../../shared/types/messages';

interface Abortable {
  abort(): void;
}

/** One request to a conversation's agent, from the moment it arrives until its final event is out. */
export class ActiveChatRun {
  agent: Abortable | undefined;
  liveMessage: ChatMessage | null = null;
  readonly stop = new AbortController();
  readonly finished: Promise<void>;
  markFinished = () => {};

  constructor(readonly sessionId: string) {
    this.finished = new Promise((resolve) => {
      this.markFinished = resolve;
    });
  }

  /** Stops this run alone, even while it only waits or prepares. */
  abort(): void {
    this.stop.abort();
    this.agent?.abort();
  }

  /** Fires when the run is stopped. */
  get signal(): AbortSignal {
    return this.stop.signal;
  }
}

/** The runs of each conversation in the order of their requests: the first is at work, the others wait for it. */
export class ActiveChatRuns {
  private readonly runs = new Map<string, ActiveChatRun[]>();
  private readonly asides = new Set<{ sessionId: string; stop: AbortController }>();

  /** Notes a request; `runInSession` does it for every caller. */
  enqueue(sessionId: string): ActiveChatRun {
    const run = new ActiveChatRun(sessionId);
    this.runs.set(sessionId, [...this.runsOf(sessionId), run]);
    return run;
  }

  /** Resolves when the runs before this one have finished. */
  async turnOf(run: ActiveChatRun): Promise<void> {
    const first = () => this.runsOf(run.sessionId)[0] ?? run;
    while (first() !== run) await first().finished;
  }

  /** Names the agent that works for the conversation now; after an early stop it is stopped at once. */
  start(sessionId: string, agent: Abortable): ActiveChatRun {
    const run = this.runsOf(sessionId)[0] ?? this.enqueue(sessionId);
    run.agent = agent;
    run.liveMessage = null;
    if (run.signal.aborted) agent.abort();
    return run;
  }

  isActive(sessionId: string): boolean {
    return this.runs.has(sessionId);
  }

  /** Whether an agent is at work whose last word is still to come. */
  isBeingAnswered(sessionId: string): boolean {
    return this.runsOf(sessionId)[0]?.agent !== undefined;
  }

  /** The agent has said its last word; its run may still have something to tidy up. */
  release(sessionId: string): void {
    const [run] = this.runsOf(sessionId);
    if (run) run.agent = undefined;
  }

  updateLiveMessage(sessionId: string, message: ChatMessage | null): void {
    const [run] = this.runsOf(sessionId);
    if (run) run.liveMessage = message;
  }

  getLiveMessage(sessionId: string): ChatMessage | null {
    return this.runsOf(sessionId)[0]?.liveMessage ?? null;
  }

  /** For work on a conversation that no run waits for, but which is to end when the conversation is stopped. */
  async beside<Answer>(sessionId: string, work: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
    const aside = { sessionId, stop: new AbortController() };
    this.asides.add(aside);
    try {
      return await work(aside.stop.signal);
    } finally {
      this.asides.delete(aside);
    }
  }

  /** Stops the run at work, those that wait and what goes on beside them; answers whether there was any run. */
  abort(sessionId: string): boolean {
    const runs = this.runsOf(sessionId);
    for (const aside of this.asides) if (aside.sessionId === sessionId) aside.stop.abort();
    for (const run of runs) run.abort();
    return runs.length > 0;
  }

  /** Resolves when every conversation has kept what it has of its answer. */
  async abortAll(): Promise<void> {
    const runs = [...this.runs.values()].flat();
    for (const { sessionId } of [...runs, ...this.asides]) this.abort(sessionId);
    await Promise.all(runs.map(({ finished }) => finished));
  }

  /** Removes this run and no other. Doing it twice does no harm. */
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
 * The one way to run a conversation's agent: a second request waits until the first has finished. Whoever is stopped
 * while it waits still gets its turn, with `run.signal` aborted, to say that it ended. A request without a
 * conversation waits for nobody.
 */
export async function runInSession<Answer>(
  sessionId: string | undefined,
  work: (run: ActiveChatRun) => Promise<Answer>,
): Promise<Answer> {
  if (!sessionId) return work(new ActiveChatRun(''));
  const run = activeChatRuns.enqueue(sessionId);
  try {
    await activeChatRuns.turnOf(run);
    return await work(run);
  } finally {
    activeChatRuns.finish(run);
  }
}
