import { type ReactElement, useLayoutEffect, useRef } from 'react';
import type { VirtualizerHandle } from 'virtua';

import type { ActivePlace } from './active-place';

interface Steadying {
  /** The list scrolls to the top when it changes. */
  filter: string;
  /** The row of the open conversation. The list scrolls there when it is another one, and follows it upwards. */
  placeToShow?: ActivePlace;
}

/**
 * Scroll anchoring: while rows come and go, the first one in view keeps its place that still follows the same one, and so
 * has not been moved itself; or the open conversation when a message moves that up. At the top of the list none does: a
 * new conversation would come in out of sight.
 */
export function useSteadyRows(rows: ReactElement[], { filter, placeToShow }: Steadying) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<VirtualizerHandle>(null);
  const last = useRef({ rows, filter });
  const shownPlace = useRef<ActivePlace>(undefined);
  useLayoutEffect(() => {
    const before = last.current;
    last.current = { rows, filter };
    if (!scroller.current || !list.current) return;
    const { scrollOffset: top, viewportSize } = list.current;
    // Not by the list's own `scrollTo`, which would go on to hold the row there.
    const scrollTo = (offset: number) => {
      if (offset !== top) scroller.current!.scrollTop = offset;
    };
    const topOf = (row: number) => list.current!.getItemOffset(row);
    const find = (all: ReactElement[], rowKey?: string | null) => all.findIndex(({ key }) => key === rowKey);

    const open = find(rows, placeToShow?.rowKey); // -1 while its group is closed
    if (open !== -1 && placeToShow !== shownPlace.current) {
      shownPlace.current = placeToShow;
      const isInView = topOf(open) >= top && topOf(open + 1) <= top + scroller.current.clientHeight;
      if (!isInView) scrollTo(topOf(Math.max(0, open - 2)));
    } else if (before.filter !== filter) {
      scrollTo(0);
    } else if (top > 0) {
      const first = list.current.findItemIndex(top);
      const steady = before.rows.findIndex(
        ({ key }, row) => row >= first && before.rows[row - 1]?.key === rows[find(rows, key) - 1]?.key,
      );
      const steadyNow = find(rows, before.rows[steady]?.key);
      const openBefore = find(before.rows, placeToShow?.rowKey);
      const wasInView = openBefore >= first && topOf(openBefore) < top + viewportSize;
      const hasRisen = wasInView && open !== -1 && open < steadyNow;
      const [from, to] = hasRisen ? [openBefore, open] : [steady, steadyNow];
      if (to !== -1) scrollTo(top + topOf(to) - topOf(from));
    }
  }, [rows, filter, placeToShow]);
  return { scroller, list };
}
