import { startTransition, useEffect, useState } from 'react';

/** An answer is read from its end, so few of them may arrive in steps. */
const FIRST_ITEMS = 500;
/** A note is read from its beginning: so many paragraphs fill the largest window. */
export const FIRST_ITEMS_OF_NOTE = 50;
/** Each further step renders so many times the first items. More at once would block the window. */
const GROWTH = 5;

/** Progressive rendering of a very long list: its beginning at once, and the rest in low-priority steps. */
export function useProgressiveList<Item>(items: Item[], firstItems = FIRST_ITEMS): Item[] {
  const { length } = items;
  const [shown, setShown] = useState(length > firstItems ? firstItems : Infinity);
  useEffect(() => {
    if (shown === Infinity) return; // all, also those that a streaming text adds
    const next = shown + GROWTH * firstItems;
    startTransition(() => setShown(next < length ? next : Infinity));
  }, [shown, length, firstItems]);
  return shown < length ? items.slice(0, shown) : items;
}
