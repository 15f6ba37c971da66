import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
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
}

export function SidebarList({ label, rows, heldKey, filter, onMoveRow }: SidebarListProps) {
  const { scroller, look, height, rows: rowsInView } = useRowsInView(rows, heldKey, filter);
  const [hasFocus, setHasFocus] = useState(false);

  const focusedKey = useRef<string | undefined>(undefined);
  useLayoutEffect(() => {
    // The page forgets the focus of an element that it moves, and that of a field that goes with its last key.
    const isLost = document.activeElement === document.body;
    if (isLost && focusedKey.current && scroller.current) focusRowByKey(scroller.current, focusedKey.current);
  }, [rows, scroller]);

  const takeFocus = ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
    focusedKey.current = rowKeyOf(target);
    setHasFocus(true);
    if (target === currentTarget && target.matches(':focus-visible')) enterRows(currentTarget);
  };
  const loseFocus = ({ relatedTarget, currentTarget }: FocusEvent<HTMLElement>) => {
    if (currentTarget.contains(relatedTarget)) return;
    focusedKey.current = undefined;
    setHasFocus(false);
  };
  const takeKey = (event: KeyboardEvent<HTMLElement>) => {
    if (!event.altKey) return moveThroughRows(event);
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step || !focusedKey.current) return;
    event.preventDefault(); // it would scroll the list
    onMoveRow(focusedKey.current, step);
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
      <div className="relative" style={{ height }}>
        {rowsInView.map(({ key, top, height: rowHeight, element }) => (
          <div key={key} className="list-place" style={{ top, height: rowHeight }}>
            {element}
          </div>
        ))}
      </div>
    </div>
  );
}
