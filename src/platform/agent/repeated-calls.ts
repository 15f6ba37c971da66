import { createHash } from 'node:crypto';

import type { AgentToolResult } from './tool';

const MAX_SAME_RESULTS = 10;
/** For a call that is repeated on purpose, as to look whether a task has ended. */
const MAX_SAME_CALLS = 50;
/** For several calls that take turns, as to read a note and to try the same refused edit. */
const MAX_KNOWN_RESULTS = 30;
/** From here on the model is told. */
const MANY_KNOWN_RESULTS = 10;
/** Whoever waits between its calls does no harm. */
const WAITING_MS = 5000;

/** Loop detection: counts how often a model makes the same call in a row, and how long its calls have brought nothing new. */
export class RepeatedCalls {
  #call = '';
  #outcome = '';
  #calls = 0;
  #results = 0;
  readonly #timesSeen = new Map<string, number>();
  #known = 0;

  get isLoop(): boolean {
    return (
      this.#results >= MAX_SAME_RESULTS || this.#calls >= MAX_SAME_CALLS || this.#known >= MAX_KNOWN_RESULTS
    );
  }

  /** Returns whether to tell the model that this call, with the same result, is not the first one. */
  add(name: string, args: object, result: AgentToolResult, durationMs: number): boolean {
    const call = `${name} ${JSON.stringify(args)}`;
    const outcome = createHash('sha1').update(call).update(JSON.stringify(result.content)).digest('hex');
    const isWaiting = durationMs > WAITING_MS;
    this.#calls = call === this.#call && !isWaiting ? this.#calls + 1 : 1;
    this.#results = outcome === this.#outcome && !isWaiting ? this.#results + 1 : 1;
    const timesSeen = this.#timesSeen.get(outcome) ?? 0;
    this.#known = timesSeen > 1 && !isWaiting ? this.#known + 1 : 0; // looking at many notes once more is no loop
    this.#call = call;
    this.#outcome = outcome;
    this.#timesSeen.set(outcome, timesSeen + 1);
    return this.#results > 1 || this.#known >= MANY_KNOWN_RESULTS;
  }
}
