import { useState } from 'react';

import type { DreamRunAnswer } from '../../../../shared/types/memory';
import { useSingleRun } from './useSingleRun';

/** The error of a run whose call was rejected. */
export const CALL_FAILED = 'failed';

/** A consolidation that is started by hand, and how the last one ended. It may add memories and change others. */
export function useDreamRun(reloadMemories: () => Promise<void>) {
  const [answer, setAnswer] = useState<DreamRunAnswer>();
  const [isRunning, runOnce] = useSingleRun();
  const run = () =>
    runOnce(async () => {
      setAnswer(await window.api.memoryDreamRun().catch(() => ({ error: CALL_FAILED })));
      await reloadMemories();
    });
  return { isRunning, answer, run };
}
