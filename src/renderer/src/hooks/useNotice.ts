import { useEffect, useRef, useState } from 'react';

/** A notice that disappears by itself. Showing the next one restarts the time. */
export function useNotice<Notice = true>(durationMs: number) {
  const [notice, setNotice] = useState<Notice>();
  const timer = useRef(0);
  useEffect(() => () => clearTimeout(timer.current), []);
  const show = (next: Notice) => {
    clearTimeout(timer.current);
    timer.current = window.setTimeout(() => setNotice(undefined), durationMs);
    setNotice(next);
  };
  return [notice, show] as const;
}
