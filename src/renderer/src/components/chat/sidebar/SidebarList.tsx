import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactElement,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Virtualizer, type VirtualizerHandle } from 'virtua';

import { enterRows, focusRowByKey, moveThroughRows, rowKeyOf } from './row-focus';
import { useSteadyRows } from './useSteadyRows';

const ROW_HEIGHT = 32;

interface SidebarListProps {
  label: string;
  rows: ReactElement[];
  /** The key of a row that stays although it is out of view: it is being dragged, or its name is being edited. */
  heldKey: string | null;
  /** What the rows were found by: other ones are shown from their start. */
  filter: string;
  /** The person wants a row one step further down, or up when the step is negative. */
  onMoveRow: (rowKey: string, step: number) => void;
}

/** Builds only the rows in view: a thousand conversations cost as much as forty. */
export function SidebarList({ label, rows, heldKey, filter, onMoveRow }: SidebarListProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<VirtualizerHandle>(null);
  const rememberRows = useSteadyRows(list, scroller, rows);
  useLayoutEffect(() => {
    scroller.current?.scrollTo(0, 0);
  }, [filter]);
  const [hasFocus, setHasFocus] = useState(false);

  const focusedKey = useRef<string | undefined>(undefined);
  useLayoutEffect(() => {
    // The page forgets the focus of an element that it moves, and that of a field that goes with its last key.
    const isLost = document.activeElement === document.body;
    if (isLost && focusedKey.current && scroller.current) focusRowByKey(scroller.current, focusedKey.current);
  }, [rows]);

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
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!event.altKey) moveThroughRows(event);
    else if (step && focusedKey.current) onMoveRow(focusedKey.current, step);
  };

  const held = rows.findIndex(({ key }) => key === heldKey);
  return (
    <div
      ref={scroller}
      className="list-scroller"
      role="navigation"
      aria-label={label}
      tabIndex={hasFocus ? -1 : 0} // one stop on the way of the Tab key, not one for each row
      onFocus={takeFocus}
      onBlur={loseFocus}
      onKeyDown={takeKey}
    >
      <Virtualizer
        ref={list}
        itemSize={ROW_HEIGHT}
        keepMounted={held < 0 ? undefined : [held]}
        onScroll={rememberRows}
      >
        {rows}
      </Virtualizer>
    </div>
  );
}
