import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

const waiting = new Set<() => void>();
let isScheduled = false;

/** Runs one task per animation frame, so that many heavy ones never hold up the window. */
function runInTurn(task: () => void): () => void {
  waiting.add(task);
  schedule();
  return () => waiting.delete(task);
}

function schedule(): void {
  if (isScheduled || waiting.size === 0) return;
  isScheduled = true;
  requestAnimationFrame(() => {
    isScheduled = false;
    const [task] = waiting;
    if (!task) return;
    waiting.delete(task);
    schedule();
    task();
  });
}

/** Passes a value on when its turn comes; undefined before the first one. For what is slow to draw, such as charts. */
export function useInTurn<Value>(value: Value): Value | undefined {
  const [shown, setShown] = useState<Value>();
  useEffect(() => runInTurn(() => flushSync(() => setShown(() => value))), [value]);
  return shown;
}
