import { type ReactElement, type RefObject, useCallback, useLayoutEffect, useRef } from 'react';
import type { VirtualizerHandle } from 'virtua';

/**
 * Holds still what a person looks at while rows above it come, go or move, as when a conversation takes the first place.
 * Whoever looks at the start of the list sees the new first row arrive. Answers what the list calls when it scrolls.
 */
export function useSteadyRows(
  list: RefObject<VirtualizerHandle | null>,
  scroller: RefObject<HTMLElement | null>,
  rows: ReactElement[],
): () => void {
  /** From the keys of the rows in view to their distance from the start of the list. */
  const inView = useRef(new Map<string | null, number>());

  const remember = useCallback(() => {
    if (!list.current) return;
    const { scrollOffset, viewportSize } = list.current;
    inView.current.clear();
    const last = list.current.findItemIndex(scrollOffset + viewportSize);
    for (let place = list.current.findItemIndex(scrollOffset); place <= last; place++) {
      const row = rows[place];
      if (row) inView.current.set(row.key, list.current.getItemOffset(place));
    }
  }, [list, rows]);

  useLayoutEffect(() => {
    if (list.current && scroller.current && list.current.scrollOffset > 0) {
      const moves = rows.flatMap(({ key }, place) => {
        const before = inView.current.get(key);
        return before === undefined ? [] : [list.current!.getItemOffset(place) - before];
      });
      // Most rows move together or not at all; one that takes another place must not take the view along.
      const least = moves.toSorted((a, b) => Math.abs(a) - Math.abs(b))[0];
      if (least) scroller.current.scrollBy(0, least);
    }
    remember();
  }, [list, scroller, rows, remember]);
  return remember;
}
