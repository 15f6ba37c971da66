import { useState } from 'react';

/**
 * Gives every opening of a dialog a new React key. That resets the state inside, so neither typed text nor a late
 * response gets from one opening into the next. While the dialog fades out, it keeps its subject.
 */
export function useOpening<Subject>(open: boolean, subject: Subject): { key: number; subject: Subject } {
  const [last, setLast] = useState({ key: 0, open: false, subject });
  if (open === last.open && (!open || subject === last.subject)) return last;
  const next = open ? { key: last.key + 1, open, subject } : { ...last, open };
  setLast(next);
  return next;
}

/** The value as it was last while the dialog was open: it must not change while the dialog fades out. */
export function useLastWhile<Value>(open: boolean, value: Value): Value {
  const [last, setLast] = useState(value);
  if (open && value !== last) setLast(value);
  return open ? value : last;
}
