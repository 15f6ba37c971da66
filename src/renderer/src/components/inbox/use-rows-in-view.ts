import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

/** Until a row has been measured. */
const USUAL_HEIGHT = 69;
/** Rendered beyond both edges, so that no gap shows while scrolling. */
const MORE_ROWS = 8;

/**
 * Virtual scrolling of a table whose rows are equally high: the range of rows to render. The table stands directly in the
 * element that scrolls. When all rows get higher, the one that is used stays where it is.
 */
export function useRowsInView(table: RefObject<HTMLTableElement | null>, count: number) {
  const [view, setView] = useState({ first: 0, end: 2 * MORE_ROWS, rowHeight: USUAL_HEIGHT });

  useEffect(() => {
    const scroller = table.current?.parentElement;
    if (!scroller) return;
    let shown = { first: 0, rowHeight: USUAL_HEIGHT };
    const changeHeight = (rowHeight: number) => {
      const rows = [...scroller.querySelectorAll('.inbox-row')];
      const used = rows.findIndex((row) => row.contains(document.activeElement));
      const place = used < 0 ? scroller.scrollTop / shown.rowHeight : shown.first + used;
      flushSync(() => setView((now) => ({ ...now, rowHeight })));
      scroller.scrollBy({ top: place * (rowHeight - shown.rowHeight), behavior: 'instant' });
    };
    const update = () => {
      const row = table.current?.querySelector<HTMLElement>('.inbox-row');
      const rowHeight = row?.offsetHeight || shown.rowHeight;
      if (rowHeight !== shown.rowHeight) changeHeight(rowHeight);
      const top = Math.floor(scroller.scrollTop / rowHeight);
      const onScreen = Math.ceil(scroller.clientHeight / rowHeight);
      // In steps, so that most scrolling renders nothing.
      const first = Math.max(0, Math.floor((top - MORE_ROWS) / MORE_ROWS) * MORE_ROWS);
      const end = first + onScreen + 3 * MORE_ROWS;
      shown = { first, rowHeight };
      leaveFarRow(scroller, MORE_ROWS * rowHeight);
      setView((now) =>
        now.first === first && now.end === end && now.rowHeight === rowHeight
          ? now
          : { first, end, rowHeight },
      );
    };
    const resizing = new ResizeObserver(update);
    resizing.observe(scroller);
    resizing.observe(table.current!);
    scroller.addEventListener('scroll', update, { passive: true });
    return () => {
      resizing.disconnect();
      scroller.removeEventListener('scroll', update);
    };
  }, [table]);

  const end = Math.min(view.end, count);
  return { ...view, first: Math.min(view.first, Math.max(0, end - 1)), end };
}

/** A field takes what was typed when it loses the focus, which a removed row would not tell it. */
function leaveFarRow(scroller: HTMLElement, distance: number): void {
  const focused = document.activeElement;
  const row = focused?.closest('.inbox-row')?.getBoundingClientRect();
  const { top, bottom } = scroller.getBoundingClientRect();
  const isFar = row && (row.bottom < top - distance || row.top > bottom + distance);
  if (isFar && focused instanceof HTMLElement) focused.blur();
}
