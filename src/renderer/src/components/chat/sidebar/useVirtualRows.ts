import { type ReactElement, useLayoutEffect, useMemo, useRef, useState } from 'react';

/** Scroll distance after which the rendered range is updated, in pixels. */
const STEP = 160;
/** Overscan: rows this close to the view are rendered as well, for fast scrolling. */
const MARGIN = STEP;

export interface ListRow {
  key: string;
  height: number;
  element: ReactElement;
}

interface PlacedRow extends ListRow {
  top: number;
}

/**
 * Virtual list (windowing): renders only the rows in view, so that a thousand conversations cost as much as fifty.
 * The row heights are known in advance, so nothing is measured and nothing shifts later. Scroll anchoring: rows that
 * are added, removed or moved above the view do not shift it. When the filter changes, the list scrolls to the top; when
 * `keyToScrollTo` does, that row scrolls into view.
 */
export function useVirtualRows(
  rows: ListRow[],
  heldKeys: (string | null)[],
  { filter, keyToScrollTo }: { filter: string; keyToScrollTo?: string },
) {
  const scroller = useRef<HTMLDivElement>(null);
  const [view, setView] = useState({ from: 0, to: MARGIN });
  const placed = useMemo(() => placeRows(rows), [rows]);

  const scrolledTo = useRef(0);
  const updateView = () => {
    if (!scroller.current) return;
    const { scrollTop, clientHeight } = scroller.current;
    scrolledTo.current = scrollTop;
    const from = Math.floor(scrollTop / STEP) * STEP - MARGIN;
    const to = Math.ceil((scrollTop + clientHeight) / STEP) * STEP + MARGIN;
    setView((last) => (last.from === from && last.to === to ? last : { from, to }));
  };
  useLayoutEffect(() => {
    const observer = new ResizeObserver(updateView);
    if (scroller.current) observer.observe(scroller.current);
    updateView();
    return () => observer.disconnect();
  }, []);

  const last = useRef({ placed, filter });
  useLayoutEffect(() => {
    const before = last.current;
    last.current = { placed, filter };
    const goal = before.filter === filter ? anchorScroll(before.placed, placed, scrolledTo.current) : 0;
    if (goal === scrolledTo.current) return;
    scroller.current?.scrollTo(0, goal);
    updateView();
  }, [placed, filter]);

  const lastKey = useRef<string>(undefined);
  useLayoutEffect(() => {
    const list = scroller.current;
    const row = placed.find(({ key }) => key === keyToScrollTo); // absent while its group is closed
    if (!list || !row || keyToScrollTo === lastKey.current) return;
    lastKey.current = keyToScrollTo;
    const lowest = row.top + row.height - list.clientHeight;
    const goal = Math.max(lowest, Math.min(row.top, scrolledTo.current));
    if (goal === scrolledTo.current) return;
    list.scrollTo(0, goal);
    updateView();
  }, [placed, keyToScrollTo]);

  return {
    scroller,
    updateView,
    height: placed.reduce((sum, row) => sum + row.height, 0),
    rows: placed.filter(
      ({ key, top, height }) => heldKeys.includes(key) || (top + height > view.from && top < view.to),
    ),
  };
}

function placeRows(rows: ListRow[]): PlacedRow[] {
  let top = 0;
  return rows.map((row) => {
    const placed = { ...row, top };
    top += row.height;
    return placed;
  });
}

/** Scroll anchoring: the new scroll position at which the rows in view keep their place. */
export function anchorScroll(before: PlacedRow[], after: PlacedRow[], scrolledTo: number): number {
  if (scrolledTo === 0) return 0; // at the top, a new first row should become visible
  const tops = new Map(after.map(({ key, top }) => [key, top]));
  const moves = before.flatMap(({ key, top }) => {
    const now = top >= scrolledTo ? tops.get(key) : undefined;
    return now === undefined ? [] : [now - top];
  });
  // Takes the smallest shift of the first three rows: one of them may have been moved itself, or have expanded and
  // pushed the others down.
  const least = moves.slice(0, 3).toSorted((a, b) => Math.abs(a) - Math.abs(b))[0] ?? 0;
  return scrolledTo + least;
}
