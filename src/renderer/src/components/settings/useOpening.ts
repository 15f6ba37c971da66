import { useState } from 'react';

/**
 * Gives every opening of a dialog a key of its own. A component with that key begins anew each time, so nothing that
 * was typed, or is answered late, gets from one opening into the next. A dialog that fades away keeps its subject.
 */
export function useOpening<Subject>(open: boolean, subject: Subject): { key: number; subject: Subject } {
  const [last, setLast] = useState({ key: 0, open: false, subject });
  if (open === last.open && (!open || subject === last.subject)) return last;
  const next = open ? { key: last.key + 1, open, subject } : { ...last, open };
  setLast(next);
  return next;
}
