import { useRef, useState } from 'react';

/** Runs one task at a time: a second click while it is running is ignored. */
export function useSingleRun() {
  const isBusy = useRef(false); // true before the next render, too
  const [isRunning, setIsRunning] = useState(false);
  const run = async (task: () => Promise<void>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setIsRunning(true);
    try {
      await task();
    } finally {
      isBusy.current = false;
      setIsRunning(false);
    }
  };
  return [isRunning, run] as const;
}
