import { type ReactElement, useLayoutEffect, useMemo, useRef, useState } from 'react';

/** The view is looked up anew each time it has moved this far. */
const STEP = 160;
/** Built beyond either end of the view, for a quick turn of the wheel. */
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
 * Picks the rows that have to be built: a thousand conversations cost as much as fifty. The heights are known before
 * anything is drawn, so nothing has to be measured and nothing moves afterwards.
 *
 * Rows that come, go or move above the view do not push what the person is looking at. Other ones, found by another
 * filter, are shown from their start.
 */
export function useRowsInView(rows: ListRow[], heldKeys: (string | null)[], filter: string) {
  const scroller = useRef<HTMLDivElement>(null);
  const [view, setView] = useState({ from: 0, to: MARGIN });
  const placed = useMemo(() => placeRows(rows), [rows]);

  const scrolledTo = useRef(0);
  const look = () => {
    if (!scroller.current) return;
    const { scrollTop, clientHeight } = scroller.current;
    scrolledTo.current = scrollTop;
    const from = Math.floor(scrollTop / STEP) * STEP - MARGIN;
    const to = Math.ceil((scrollTop + clientHeight) / STEP) * STEP + MARGIN;
    setView((last) => (last.from === from && last.to === to ? last : { from, to }));
  };
  useLayoutEffect(() => {
    const observer = new ResizeObserver(look);
    if (scroller.current) observer.observe(scroller.current);
    look();
    return () => observer.disconnect();
  }, []);

  const last = useRef({ placed, filter });
  useLayoutEffect(() => {
    const before = last.current;
    last.current = { placed, filter };
    const goal = before.filter === filter ? keepInPlace(before.placed, placed, scrolledTo.current) : 0;
    if (goal === scrolledTo.current) return;
    scroller.current?.scrollTo(0, goal);
    look();
  }, [placed, filter]);

  return {
    scroller,
    look,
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

/** Where the list has to be scrolled to, so that what stood at the start of the view still stands there. */
export function keepInPlace(before: PlacedRow[], after: PlacedRow[], scrolledTo: number): number {
  if (scrolledTo === 0) return 0; // whoever looks at the first row wants to see a new one arrive
  const tops = new Map(after.map(({ key, top }) => [key, top]));
  const moves = before.flatMap(({ key, top }) => {
    const now = top >= scrolledTo ? tops.get(key) : undefined;
    return now === undefined ? [] : [now - top];
  });
  // One of them may have moved by itself, or opened and pushed the next ones away: that must not take the view along.
  const least = moves.slice(0, 3).toSorted((a, b) => Math.abs(a) - Math.abs(b))[0] ?? 0;
  return scrolledTo + least;
}
