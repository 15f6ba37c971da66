type Weigh<Value> = (value: Value) => number;

/** A cache with a limit (LRU): what was used longest ago goes first. Its keys are texts, and it is used like a Map. */
export class LimitedCache<Value> extends Map<string, Value> {
  readonly #limit: number;
  readonly #weigh: Weigh<Value>;

  /** The entries may weigh `limit` together. */
  constructor(limit: number, weigh: Weigh<Value>) {
    super();
    this.#limit = limit;
    this.#weigh = weigh;
  }

  override get(key: string): Value | undefined {
    const value = super.get(key);
    if (value === undefined) return undefined;
    this.delete(key); // moves the entry to the end
    super.set(key, value);
    return value;
  }

  override set(key: string, value: Value): this {
    this.delete(key);
    super.set(key, value);
    forgetOldest(this, this.#limit, this.#weigh);
    return this;
  }
}

/**
 * Removes entries from the beginning until the others are within the limit. The last one stays, whatever it weighs, and
 * so do those that weigh nothing.
 */
export function forgetOldest<Value>(entries: Map<string, Value>, limit: number, weigh: Weigh<Value>): void {
  let weight = 0;
  for (const value of entries.values()) weight += weigh(value);
  for (const [key, value] of entries) {
    if (weight <= limit || entries.size === 1) return;
    if (weigh(value) === 0) continue;
    entries.delete(key);
    weight -= weigh(value);
  }
}
