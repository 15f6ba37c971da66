import { useEffectEvent, useLayoutEffect, useMemo, useReducer, useSyncExternalStore } from 'react';

import { type DraftName, lastingFields, pickFields } from '../../../shared/drafts';
import { isRecord } from '../../../shared/values';
import { keepDraft, readDraft, subscribeToDrafts } from '../services/drafts';

export interface Draft<Value> {
  /** What the person has typed, or what is stored. */
  value: Value;
  /** The person has typed or chosen something that is not stored. */
  isChanged: boolean;
  /** The value at this moment; `value` is that of the last drawing. */
  latest: () => Value;
  /** Takes the new text, or the changed fields of a form. */
  change: (next: Partial<Value>) => void;
  /** Forgets what was typed. */
  drop: () => void;
  /**
   * Saves the value, then forgets the draft, except for what the person has typed since. All of it stays when `store`
   * rejects or answers false.
   */
  save: <Answer>(store: (value: Value) => Promise<Answer>) => Promise<Answer>;
}

/**
 * State for a text or a form that is stored by its own "Save". `shared/drafts.ts` tells what of it is there again after
 * another view, a reload or a restart of the program; the rest goes with the open form, as does a secret that was typed
 * over a stored one. Give a form a React key when it can change to another record.
 *
 *   const draft = useDraft(`provider:${id}`, { name, apiKey });
 *   <Input stored={name} value={draft.value.name} onChange={({ target }) => draft.change({ name: target.value })} />
 *   <Button disabled={!draft.isChanged} onClick={() => void draft.save(saveProvider)} />
 */
export function useDraft<Value>(name: DraftName, stored: Value): Draft<Value> {
  const typed = useSyncExternalStore(subscribeToDrafts, () => readDraft(name));
  // React subscribes a while after the first drawing. Whoever types before that would lose letters.
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const value = useMemo(() => withTyped(stored, typed), [stored, typed]);
  const lasting = lastingFields(name, (field) => isRecord(stored) && holdsText(stored[field]));

  const dropPassing = useEffectEvent(() => {
    if (lasting) keepDraft(name, pickFields(readDraft(name), lasting));
  });
  useLayoutEffect(() => {
    dropPassing(); // a key may have been stored since it was typed here
    return () => dropPassing();
  }, []);

  const latest = () => withTyped(stored, readDraft(name));
  const drop = () => keepDraft(name, undefined);
  return {
    value,
    isChanged: typed !== undefined && !isEqual(value, stored),
    latest,
    change(next) {
      keepDraft(name, changesOf(withTyped(latest(), next), stored), lasting);
      drawAgain();
    },
    drop,
    async save(store) {
      const sent = readDraft(name);
      const answer = await store(latest());
      if (answer !== false) keepDraft(name, changesOf(readDraft(name), sent), lasting);
      return answer;
    },
  };
}

function withTyped<Value>(stored: Value, typed: unknown): Value {
  if (!isRecord(stored)) return (typed as Value | undefined) ?? stored;
  return isRecord(typed) ? { ...stored, ...typed } : stored;
}

/** The fields of a form that differ, or the text when it does; undefined when nothing has changed. */
function changesOf(value: unknown, before: unknown): unknown {
  if (!isRecord(value)) return isEqual(value, before) ? undefined : value;
  const changed = Object.entries(value).filter(
    ([key, own]) => !isRecord(before) || !isEqual(own, before[key]),
  );
  return changed.length > 0 ? Object.fromEntries(changed) : undefined;
}

const holdsText = (value: unknown): boolean =>
  isRecord(value) ? Object.values(value).some(holdsText) : value !== undefined && value !== '';

const isEqual = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);
