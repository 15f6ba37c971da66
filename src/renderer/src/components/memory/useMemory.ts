import { useCallback, useEffect, useMemo, useRef, useState } from 'react';

import type { MemoryItem } from '../../../../shared/types/memory';
import { numberOr, textOr } from '../../../../shared/values';
import { getLanguage } from '../../lib/language';
import { MEMORY_TEXT } from './memory-texts';

const NONE: MemoryItem[] = [];

/** All memories, and the changes that a person can make. A change that could not be stored rejects. */
export function useMemory() {
  const [memories, setMemories] = useState<MemoryItem[]>();
  const reads = useRef(0);

  const reload = useCallback(async () => {
    const read = ++reads.current;
    const found = await readMemories();
    // Race condition: a slow answer must not replace a newer one.
    if (read === reads.current) setMemories((shown) => found ?? shown ?? []);
  }, []);
  useEffect(() => {
    void reload();
    // The note of a memory may have been edited in another program.
    const reloadAgain = () => void reload();
    window.addEventListener('focus', reloadAgain);
    return () => window.removeEventListener('focus', reloadAgain);
  }, [reload]);

  const changes = useMemo(() => {
    const change = async (answer: Promise<unknown>) => {
      if ((await answer) === null) throw new Error(MEMORY_TEXT[getLanguage()].isGone);
      await reload();
    };
    return {
      create: (content: string, category: string, source: string) => {
        const now = Date.now();
        const id = crypto.randomUUID();
        return change(
          window.api.memoryCreate({
            id,
            content,
            category,
            source,
            createdAt: now,
            updatedAt: now,
            enabled: true,
          }),
        );
      },
      update: (id: string, content: string) => change(window.api.memoryUpdate(id, { content })),
      remove: (id: string) => change(window.api.memoryDelete(id)),
      toggle: (id: string) => change(window.api.memoryToggle(id)),
    };
  }, [reload]);

  return { memories: memories ?? NONE, isLoading: memories === undefined, ...changes };
}

/** Undefined when they cannot be read. */
async function readMemories(): Promise<MemoryItem[] | undefined> {
  try {
    return ((await window.api.memoryList()) ?? []).map(complete);
  } catch {
    return undefined;
  }
}

/** Lists of older versions may lack a field. */
const complete = (item: MemoryItem): MemoryItem => ({
  ...item,
  content: textOr(item.content, ''),
  category: textOr(item.category, ''),
  source: textOr(item.source, ''),
  updatedAt: numberOr(item.updatedAt, 0),
});
