import { useMemo, useSyncExternalStore } from 'react';

import { isRecord } from '../../../shared/values';
import { type DraftOptions, keepDraft, readDraft, subscribeToDrafts } from '../services/drafts';

export interface Draft<Value> {
  /** What the person has typed, or what is stored. */
  value: Value;
  /** The person has typed something that is not stored. */
  isChanged: boolean;
  /** The value at this moment; `value` is that of the last drawing. */
  latest: () => Value;
  /** Takes the new value, or a function that makes it from the latest one. */
  change: (next: Value | ((latest: Value) => Value)) => void;
  /** Forgets what was typed. */
  drop: () => void;
  /**
   * Saves the value, then forgets the draft, unless the person has typed on since. It stays when `store` rejects or
   * answers false.
   */
  save: <Answer>(store: (value: Value) => Promise<Answer>) => Promise<Answer>;
}

/**
 * State for a field or a form, with a value that can be written as JSON. What is typed outlives another view, a reload,
 * the window and the program, until it is saved or dropped.
 *
 *   const text = useDraft(`section:${id}`, stored, { ofVault: true });
 *   <Textarea value={text.value} onChange={({ target }) => text.change(target.value)} />
 *   <Button disabled={!text.isChanged} onClick={() => void text.save(saveSection)} />
 */
export function useDraft<Value>(name: string, stored: Value, options: DraftOptions = {}): Draft<Value> {
  const read = () => readDraft(name, options) as Value | undefined;
  const typed = useSyncExternalStore(subscribeToDrafts, read);
  const mayHaveGaps = Array.isArray(options.secrets);
  const value = useMemo(() => complete(typed, stored, mayHaveGaps), [typed, stored, mayHaveGaps]);

  const latest = () => complete(read(), stored, mayHaveGaps);
  const drop = () => keepDraft(name, undefined, options);
  return {
    value,
    isChanged: typed !== undefined && !isEqual(typed, stored),
    latest,
    change(next) {
      const changed = typeof next === 'function' ? (next as (latest: Value) => Value)(latest()) : next;
      keepDraft(name, isEqual(changed, stored) ? undefined : changed, options);
    },
    drop,
    async save(store) {
      const sent = read();
      const answer = await store(latest());
      if (answer !== false && read() === sent) drop();
      return answer;
    },
  };
}

/** After a restart of the program the secret fields of a draft are missing, and stand as they are stored. */
const complete = <Value>(typed: Value | undefined, stored: Value, mayHaveGaps: boolean): Value =>
  mayHaveGaps && isRecord(typed) && isRecord(stored) ? { ...stored, ...typed } : (typed ?? stored);

const isEqual = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);
