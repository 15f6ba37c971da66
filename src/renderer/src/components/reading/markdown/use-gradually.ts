import { startTransition, useEffect, useState } from 'react';

const FIRST = 500;

/** The beginning of a very long list and, as soon as the window has time for it, all of the list. */
export function useGradually<Item>(items: Item[]): Item[] {
  const [isWhole, setIsWhole] = useState(items.length <= FIRST);
  useEffect(() => startTransition(() => setIsWhole(true)), []);
  return isWhole ? items : items.slice(0, FIRST);
}
