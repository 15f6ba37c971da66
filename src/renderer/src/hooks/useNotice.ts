import { useEffect, useRef, useState } from 'react';

/** A notice that disappears by itself. Showing it again restarts the time. */
export function useNotice(durationMs = 2000) {
  const [isShown, setIsShown] = useState(false);
  const timer = useRef(0);
  useEffect(() => () => clearTimeout(timer.current), []);
  const show = () => {
    clearTimeout(timer.current);
    timer.current = window.setTimeout(() => setIsShown(false), durationMs);
    setIsShown(true);
  };
  return [isShown, show] as const;
}
