import { useState } from 'react';

import type { DreamRunAnswer } from '../../../../shared/types/memory';
import { useSingleRun } from './useSingleRun';

/** A consolidation that is started by hand, and how the last one ended. */
export function useDreamRun() {
  const [answer, setAnswer] = useState<DreamRunAnswer>();
  const [isRunning, runOnce] = useSingleRun();
  const run = () =>
    runOnce(async () => setAnswer(await window.api.memoryDreamRun().catch(() => ({ error: 'failed' }))));
  return { isRunning, answer, run };
}
