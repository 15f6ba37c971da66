import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';

import { enterRows, focusRowByKey, moveThroughRows, rowKeyOf } from './row-focus';
import { type ListRow, useRowsInView } from './useRowsInView';

interface SidebarListProps {
  label: string;
  rows: ListRow[];
  /** The key of a row that stays although it is out of view: it is being dragged, or its name is being edited. */
  heldKey: string | null;
  /** What the rows were found by. */
  filter: string;
  /** The person wants a row one step further down, or up when the step is negative. */
  onMoveRow: (rowKey: string, step: number) => void;
  /** What can be done with the chosen rows. It stays in view above the others. */
  batchBar: ReactNode;
}

export function SidebarList({ label, rows, heldKey, filter, onMoveRow, batchBar }: SidebarListProps) {
  const [hasFocus, setHasFocus] = useState(false);
  const [focusedKey, setFocusedKey] = useState<string | null>(null);
  const heldKeys = [heldKey, focusedKey];
  const { scroller, look, height, rows: rowsInView } = useRowsInView(rows, heldKeys, filter);
  useLastingFocus(scroller, rows, focusedKey);
  const batchPlace = useQuietPlace();

  const takeFocus = ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
    setFocusedKey(rowKeyOf(target) ?? null);
    setHasFocus(true);
    if (target === currentTarget && target.matches(':focus-visible')) enterRows(currentTarget);
  };
  const loseFocus = ({ relatedTarget, currentTarget }: FocusEvent<HTMLElement>) => {
    if (currentTarget.contains(relatedTarget)) return;
    setFocusedKey(null);
    setHasFocus(false);
  };
  const takeKey = (event: KeyboardEvent<HTMLElement>) => {
    if (!event.altKey) return moveThroughRows(event);
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step || !focusedKey) return;
    event.preventDefault(); // it would scroll the list
    onMoveRow(focusedKey, step);
  };

  return (
    <div
      ref={scroller}
      className="list-scroller"
      role="navigation"
      aria-label={label}
      tabIndex={hasFocus ? -1 : 0} // one stop on the way of the Tab key, not one for each row
      onScroll={() => flushSync(look)} // later would show a gap where the rows are still missing
      onFocus={takeFocus}
      onBlur={loseFocus}
      onKeyDown={takeKey}
    >
      <div ref={batchPlace} className="list-batch-place">
        {batchBar}
      </div>
      <div className="list-places" style={{ height }}>
        {rowsInView.map(({ key, top, height: rowHeight, element }) => (
          <div key={key} className="list-place" style={{ top, height: rowHeight }}>
            {element}
          </div>
        ))}
      </div>
    </div>
  );
}

/**
 * The page forgets the focus of an element that it moves, and that of a field that goes with its last key. Where the row
 * itself has gone, the next one takes over.
 */
function useLastingFocus(
  scroller: RefObject<HTMLElement | null>,
  rows: ListRow[],
  focusedKey: string | null,
): void {
  const lastRows = useRef(rows);
  useLayoutEffect(() => {
    const keys = lastRows.current.map(({ key }) => key);
    lastRows.current = rows;
    const list = scroller.current;
    if (!list || focusedKey === null || document.activeElement !== document.body) return;
    const place = keys.indexOf(focusedKey);
    const nearest = [focusedKey, ...keys.slice(place + 1), ...keys.slice(0, Math.max(0, place)).reverse()];
    nearest.some((key) => focusRowByKey(list, key));
  }, [scroller, rows, focusedKey]);
}

/** The place above the rows, where something comes and goes without moving them under the pointer. */
function useQuietPlace() {
  const place = useRef<HTMLDivElement>(null);
  const lastHeight = useRef(0);
  useLayoutEffect(() => {
    const list = place.current?.parentElement;
    // To measure it would lay out the whole window, so an empty place is not asked.
    const height = place.current?.hasChildNodes() ? place.current.offsetHeight : 0;
    if (!list || height === lastHeight.current) return;
    list.scrollBy(0, height - lastHeight.current);
    list.style.scrollPaddingTop = `${height}px`;
    lastHeight.current = height;
    // It may lie over the very row that brought it.
    if (height > 0) list.querySelector(':focus')?.scrollIntoView({ block: 'nearest' });
  });
  return place;
}
