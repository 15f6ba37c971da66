import { useState } from 'react';

import type { RecalledMemory } from '../../../../shared/types/memory';
import { useSingleRun } from './useSingleRun';

/** Asks the memory as a chat does. The results stay until the next search. */
export function useRecallTest() {
  const [query, setQuery] = useState('');
  const [hits, setHits] = useState<RecalledMemory[]>([]);
  const [isSearching, runOnce] = useSingleRun();
  const search = async () => {
    if (!query.trim()) return;
    await runOnce(async () => {
      const found: unknown = await window.api.memoryRecall(query.trim()).catch(() => []);
      setHits(Array.isArray(found) ? found : []);
    });
  };
  return { query, setQuery, hits, isSearching, search };
}
