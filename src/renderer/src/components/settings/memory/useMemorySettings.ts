import { useRef } from 'react';

import { createTaskQueue } from '../../../../../shared/task-queue';
import type { MemorySystemConfig } from '../../../../../shared/types/settings';
import { useLoaded } from '../../../hooks/useLoaded';

type Dream = MemorySystemConfig['dream'];

/** For the window, not for the panel: one that is opened again reads the settings after the last change is stored. */
const enqueue = createTaskQueue();

/**
 * The memory settings. Each change is shown at once, and all settings are saved with it, those too that the panel does
 * not show.
 */
export function useMemorySettings(onSaved: () => void, onFailed: (error: unknown) => void) {
  // The settings are saved as a whole, so each change builds on the newest ones, not on those of the last render.
  const newest = useRef<MemorySystemConfig>(undefined);
  const { value, setValue, hasFailed, reload } = useLoaded(async () => {
    newest.current = await enqueue(() => window.api.memoryGetConfig());
    return newest.current;
  });

  const show = (config: MemorySystemConfig) => {
    newest.current = config;
    setValue(config);
  };
  const change = (part: Partial<MemorySystemConfig>) => {
    if (!newest.current) return;
    const config = { ...newest.current, ...part };
    show(config);
    const save = async () => {
      const stored = await window.api.memorySetConfig(config);
      // A late answer must not undo a newer change.
      if (stored && newest.current === config) show(stored);
    };
    enqueue(save).then(onSaved, onFailed);
  };
  const changeDream = <Stage extends keyof Dream>(stage: Stage, part: Partial<Dream[Stage]>) => {
    if (!newest.current) return;
    const { dream } = newest.current;
    change({ dream: { ...dream, [stage]: { ...dream[stage], ...part } } });
  };
  return { settings: value, change, changeDream, hasFailed, reload };
}
