import { type ReactElement, useLayoutEffect, useRef } from 'react';
import type { VirtualizerHandle } from 'virtua';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { ActivePlace } from './active-place';

interface Steadying {
  conversations: ConversationSummary[];
  /** The list scrolls to the top when it changes. */
  filter: string;
  /** The row of the open conversation. The list scrolls there when it is another one. */
  placeToShow?: ActivePlace;
}

/**
 * Scroll anchoring: while conversations come and go, one row keeps its place: that of the open one, else the first in
 * view. At the top of the list none does, or a new conversation would come in out of sight.
 */
export function useSteadyRows(rows: ReactElement[], { conversations, filter, placeToShow }: Steadying) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<VirtualizerHandle>(null);
  const last = useRef({ rows, conversations, filter });
  const shownPlace = useRef<ActivePlace>(undefined);
  useLayoutEffect(() => {
    const before = last.current;
    last.current = { rows, conversations, filter };
    if (!scroller.current || !list.current) return;
    const top = list.current.scrollOffset;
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
    } else if (top > 0 && before.conversations !== conversations) {
      const first = before.rows[list.current.findItemIndex(top)]?.key;
      const anchor = [placeToShow?.rowKey, first].find(
        (key) => find(before.rows, key) !== -1 && find(rows, key) !== -1,
      );
      if (anchor) scrollTo(top + topOf(find(rows, anchor)) - topOf(find(before.rows, anchor)));
    }
  }, [rows, conversations, filter, placeToShow]);
  return { scroller, list };
}
