import { useCallback, useEffect, useMemo, useRef, useState } from 'react';

import { startOf } from '../../../../shared/cut-text';
import type { MemoryItem } from '../../../../shared/types/memory';
import { numberOr, textOr } from '../../../../shared/values';
import { getLanguage } from '../../lib/language';
import { offerUndo } from '../../lib/offer-undo';
import { MEMORY_TEXT } from './memory-texts';

const NONE: MemoryItem[] = [];
const SHOWN_CHARS = 80;
const RELOAD_DELAY_MS = 300;

/** All memories, and the changes that a person can make. A change that could not be stored rejects. */
export function useMemory() {
  const [memories, setMemories] = useState<MemoryItem[]>();
  const [hasFailed, setHasFailed] = useState(false);
  const latestRead = useRef<Promise<unknown>>(undefined);

  const reload = useCallback(async () => {
    const read = readMemories();
    latestRead.current = read;
    const found = await read;
    if (read !== latestRead.current) return; // Race condition: a slow answer must not replace a newer one.
    latestRead.current = undefined;
    setMemories((shown) => found ?? shown ?? []);
    setHasFailed(!found);
  }, []);
  useEffect(() => {
    void reload();
    // The note of a memory may have been edited in another program.
    const reloadAgain = () => void reload();
    window.addEventListener('focus', reloadAgain);
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stopListening = window.internal.onMemoriesChanged(() => {
      clearTimeout(timer); // a consolidation saves many at once
      timer = setTimeout(reloadAgain, RELOAD_DELAY_MS);
    });
    return () => {
      window.removeEventListener('focus', reloadAgain);
      clearTimeout(timer);
      stopListening();
    };
  }, [reload]);

  const changes = useMemo(() => {
    /**
     * Changes only this memory on screen, because reading thousands of them again blocks the main process. It stays in its place until
     * then: a second click must not hit another one. A new memory comes first.
     */
    const show = async (id: string, changed: MemoryItem[]) => {
      setMemories((shown = []) => {
        const place = shown.findIndex((memory) => memory.id === id);
        return place === -1 ? [...changed, ...shown] : shown.toSpliced(place, 1, ...changed);
      });
      if (latestRead.current) await reload(); // the running one may have read the state before the change
    };
    const change = async (id: string, answer: Promise<MemoryItem | null>) => {
      const changed = await answer;
      if (changed === null) throw new Error(MEMORY_TEXT[getLanguage()].isGone);
      await show(id, [complete(changed)]);
    };
    return {
      create: (content: string, category: string, source: string) => {
        const now = Date.now();
        const id = crypto.randomUUID();
        const item = { id, content, category, source, createdAt: now, updatedAt: now, enabled: true };
        return change(id, window.api.memoryCreate(item));
      },
      update: (id: string, content: string) => change(id, window.api.memoryUpdate(id, { content })),
      remove: async (memory: MemoryItem) => {
        await window.api.memoryDelete(memory.id);
        // The main process brings it back whole by its id.
        offerUndo(MEMORY_TEXT[getLanguage()].deleted, startOf(memory.content, SHOWN_CHARS), () =>
          window.api.memoryCreate(memory).then(reload),
        );
        await show(memory.id, []);
      },
      toggle: (id: string) => change(id, window.api.memoryToggle(id)),
    };
  }, [reload]);

  return { memories: memories ?? NONE, isLoading: memories === undefined, hasFailed, reload, ...changes };
}

/** Undefined when they cannot be read. */
async function readMemories(): Promise<MemoryItem[] | undefined> {
  try {
    return ((await window.api.memoryList()) ?? []).map(complete);
  } catch {
    return undefined;
  }
}

/** A list that another program has written may lack a field. */
const complete = (item: MemoryItem): MemoryItem => ({
  ...item,
  content: textOr(item.content, ''),
  category: textOr(item.category, ''),
  source: textOr(item.source, ''),
  updatedAt: numberOr(item.updatedAt, 0),
});
