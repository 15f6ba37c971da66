import { textOfMessage } from '../llm';
import type { AgentToolResult } from './tool';

const MAX_SAME_RESULTS = 10;
/** For a call that is repeated on purpose, as to look whether a task has ended. */
const MAX_SAME_CALLS = 50;
/** Whoever waits between its calls does no harm. */
const WAITING_MS = 5000;

/** Loop detection: counts how often a model makes the same call in a row. */
export class RepeatedCalls {
  #call = '';
  #result = '';
  #calls = 0;
  #results = 0;

  get isLoop(): boolean {
    return this.#results >= MAX_SAME_RESULTS || this.#calls >= MAX_SAME_CALLS;
  }

  /** Returns whether this was the last call once more, with the same result. */
  add(name: string, args: object, result: AgentToolResult, durationMs: number): boolean {
    const call = `${name} ${JSON.stringify(args)}`;
    const text = textOfMessage(result);
    const isSame = call === this.#call && durationMs <= WAITING_MS;
    this.#calls = isSame ? this.#calls + 1 : 1;
    this.#results = isSame && text === this.#result ? this.#results + 1 : 1;
    this.#call = call;
    this.#result = text;
    return this.#results > 1;
  }
}
