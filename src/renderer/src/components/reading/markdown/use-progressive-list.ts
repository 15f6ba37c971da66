import { startTransition, useEffect, useState } from 'react';

const FIRST_ITEMS = 500;

/** Progressive rendering of a very long list: its beginning at once, and the rest in a low-priority transition. */
export function useProgressiveList<Item>(items: Item[], firstItems = FIRST_ITEMS): Item[] {
  const [isWhole, setIsWhole] = useState(items.length <= firstItems);
  useEffect(() => startTransition(() => setIsWhole(true)), []);
  return isWhole ? items : items.slice(0, firstItems);
}
