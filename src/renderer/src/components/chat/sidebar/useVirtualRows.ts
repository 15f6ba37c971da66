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
 * `placeToShow` does, that row scrolls into view.
 */
export function useVirtualRows(
  rows: ListRow[],
  heldKeys: (string | null)[],
  { filter, placeToShow }: { filter: string; placeToShow?: { rowKey: string } },
) {
  const scroller = useRef<HTMLDivElement>(null);
  const [view, setView] = useState({ from: 0, to: MARGIN });
  const placed = useMemo(() => placeRows(rows), [rows]);

  const seen = useRef({ top: 0, height: 0 }); // measuring it again would force a layout (reflow)
  const updateView = () => {
    if (!scroller.current) return;
    const { scrollTop, clientHeight } = scroller.current;
    seen.current = { top: scrollTop, height: clientHeight };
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
  const shownPlace = useRef<typeof placeToShow>(undefined);
  useLayoutEffect(() => {
    const before = last.current;
    last.current = { placed, filter };
    const { top, height } = seen.current;
    const isSameFilter = before.filter === filter;
    let goal = isSameFilter ? anchorScroll(before.placed, placed, top) : 0;

    const find = (all: PlacedRow[]) => all.find(({ key }) => key === placeToShow?.rowKey);
    const row = find(placed); // absent while its group is closed
    const isNews = placeToShow !== shownPlace.current;
    if (row || !placeToShow) shownPlace.current = placeToShow;
    // A message moves its conversation to the top of the list, which follows it.
    const isAboveView = row !== undefined && row.top + row.height <= goal;
    const hasRisen = isSameFilter && isAboveView && isInView(find(before.placed), top, height);
    if (row && scroller.current && (isNews || hasRisen)) {
      const { clientHeight } = scroller.current; // another one now when tags have appeared above the list
      goal = Math.max(row.top + row.height - clientHeight, Math.min(row.top, goal));
    }
    if (goal === top) return;
    scroller.current?.scrollTo(0, goal);
    updateView();
  }, [placed, filter, placeToShow]);

  return {
    scroller,
    updateView,
    height: placed.reduce((sum, row) => sum + row.height, 0),
    rows: placed.filter(
      ({ key, top, height }) => heldKeys.includes(key) || (top + height > view.from && top < view.to),
    ),
  };
}

const isInView = (row: PlacedRow | undefined, top: number, height: number): boolean =>
  row !== undefined && row.top + row.height > top && row.top < top + height;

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
