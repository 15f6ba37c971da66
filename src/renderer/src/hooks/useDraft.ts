import {
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';

import type { DraftName } from '../../../shared/drafts';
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
 * State for a text or a form that a person composes and then sends or saves. It is there again after another view, a reload
 * or a restart of the program. Give a form a React key when it can change to another record.
 *
 *   const draft = useDraft(`task:${id}`, { name, prompt });
 *   <Input stored={name} value={draft.value.name} onChange={({ target }) => draft.change({ name: target.value })} />
 *   <Button disabled={!draft.isChanged} onClick={() => void draft.save(saveTask)} />
 */
export function useDraft<Value>(name: DraftName, stored: Value): Draft<Value> {
  const typed = useSyncExternalStore(subscribeToDrafts, () => readDraft(name));
  // React subscribes a while after the first drawing. Whoever types before that would lose letters.
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  return useChanges(stored, typed, {
    read: () => readDraft(name),
    keep: (value) => {
      keepDraft(name, value);
      drawAgain();
    },
  });
}

/**
 * The same for a form of the settings, which lives as long as its view. `secret` names a masked field: what was typed there
 * over a stored key goes when the view is hidden, or half a key would be saved with the next change of another field.
 */
export function useForm<Value>(stored: Value, secret?: keyof Value): Draft<Value> {
  const [typed, setTyped] = useState<unknown>();
  const latest = useRef(typed);
  const keep = (value: unknown) => {
    latest.current = value;
    setTyped(value);
  };
  const draft = useChanges(stored, typed, { read: () => latest.current, keep });
  const dropHalfKey = useEffectEvent(() => {
    if (secret && holdsText(stored[secret])) draft.change({ [secret]: stored[secret] } as Partial<Value>);
  });
  useLayoutEffect(() => () => dropHalfKey(), []);
  return draft;
}

interface Typed {
  read: () => unknown;
  /** Undefined when nothing is left to save. */
  keep: (value: unknown) => void;
}

function useChanges<Value>(stored: Value, typed: unknown, { read, keep }: Typed): Draft<Value> {
  const value = useMemo(() => withTyped(stored, typed), [stored, typed]);
  const latest = () => withTyped(stored, read());
  return {
    value,
    isChanged: typed !== undefined && !isEqual(value, stored),
    latest,
    change: (next) => keep(changesOf(withTyped(latest(), next), stored)),
    drop: () => keep(undefined),
    async save(store) {
      const sent = read();
      const answer = await store(latest());
      if (answer !== false) keep(changesOf(read(), sent));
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
