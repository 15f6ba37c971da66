import { useRef, useState } from 'react';

import type { DreamRunAnswer } from '../../../../shared/types/memory';

/** A consolidation that is started by hand, and how the last one ended. */
export function useDreamRun() {
  const [isRunning, setIsRunning] = useState(false);
  const [answer, setAnswer] = useState<DreamRunAnswer>();
  const isAsked = useRef(false); // true at once, so that a double click starts one run

  const run = async () => {
    if (isAsked.current) return;
    isAsked.current = true;
    setIsRunning(true);
    setAnswer(await window.api.memoryDreamRun().catch(() => ({ error: 'failed' })));
    setIsRunning(false);
    isAsked.current = false;
  };
  return { isRunning, answer, run };
}
