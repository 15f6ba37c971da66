import { useRef, useState } from 'react';

import type { RecalledMemory } from '../../../../shared/types/memory';

/** Asks the memory as a chat does. The results stay until the next search. */
export function useRecallTest() {
  const [query, setQuery] = useState('');
  const [hits, setHits] = useState<RecalledMemory[]>([]);
  const [isSearching, setIsSearching] = useState(false);
  const isAsked = useRef(false);

  const search = async () => {
    if (isAsked.current || !query.trim()) return;
    isAsked.current = true;
    setIsSearching(true);
    const found: unknown = await window.api.memoryRecall(query.trim()).catch(() => []);
    setHits(Array.isArray(found) ? found : []);
    setIsSearching(false);
    isAsked.current = false;
  };
  return { query, setQuery, hits, isSearching, search };
}
