import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Virtualizer } from 'virtua';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { ActivePlace } from './active-place';
import { enterRows, focusRowByKey, moveThroughRows, rowKeyOf } from './row-focus';
import { useSteadyRows } from './useSteadyRows';

/** The height of most rows, in pixels. */
const USUAL_HEIGHT = 32;

interface SidebarListProps {
  label: string;
  /** Each has a key. */
  rows: ReactElement[];
  /** When they change, the list does not move under the person. */
  conversations: ConversationSummary[];
  /** Key of a row that stays rendered when it is out of view, because it is being dragged or renamed. */
  heldKey: string | null;
  /** The list scrolls to this row when it is another one. */
  placeToShow?: ActivePlace;
  /** The search and the tag by which the rows are filtered; the list scrolls to the top when it changes. */
  filter: string;
  /** Moves a row one step down, or up when the step is negative. */
  onMoveRow: (rowKey: string, step: number) => void;
  /** Toolbar for the selected rows; stays in view above the others. */
  batchBar: ReactNode;
}

export function SidebarList({
  label,
  rows,
  conversations,
  heldKey,
  placeToShow,
  filter,
  onMoveRow,
  batchBar,
}: SidebarListProps) {
  const [hasFocus, setHasFocus] = useState(false);
  const [focusedKey, setFocusedKey] = useState<string | null>(null);
  const { scroller, list } = useSteadyRows(rows, { conversations, filter, placeToShow });
  const heldRows = rows.flatMap(({ key }, row) => (key === heldKey || key === focusedKey ? [row] : []));
  useFocusRestore(scroller, rows, focusedKey);
  const batchPlace = useScrollCompensation();

  const handleFocus = ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
    setFocusedKey(rowKeyOf(target) ?? null);
    setHasFocus(true);
    if (target === currentTarget && target.matches(':focus-visible')) enterRows(currentTarget);
  };
  const handleBlur = ({ relatedTarget, currentTarget }: FocusEvent<HTMLElement>) => {
    if (currentTarget.contains(relatedTarget)) return;
    setFocusedKey(null);
    setHasFocus(false);
  };
  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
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
      tabIndex={hasFocus ? -1 : 0} // one tab stop for the whole list, not one for each row
      onFocus={handleFocus}
      onBlur={handleBlur}
      onKeyDown={handleKeyDown}
    >
      <div ref={batchPlace} className="list-batch-place">
        {batchBar}
      </div>
      <div className="list-places">
        <Virtualizer
          ref={list}
          scrollRef={scroller}
          data={rows}
          itemSize={USUAL_HEIGHT}
          keepMounted={heldRows}
        >
          {(row) => row}
        </Virtualizer>
      </div>
    </div>
  );
}

/**
 * Restores the focus of a row: the browser drops it when the focused element is moved in the DOM or removed, such as
 * a name field after its last key. When the row itself is gone, the next one gets the focus.
 */
function useFocusRestore(
  scroller: RefObject<HTMLElement | null>,
  rows: ReactElement[],
  focusedKey: string | null,
): void {
  const lastRows = useRef(rows);
  useLayoutEffect(() => {
    const keys = lastRows.current.map(({ key }) => key ?? '');
    lastRows.current = rows;
    const list = scroller.current;
    if (!list || focusedKey === null || document.activeElement !== document.body) return;
    const place = keys.indexOf(focusedKey);
    const nearest = [focusedKey, ...keys.slice(place + 1), ...keys.slice(0, Math.max(0, place)).reverse()];
    nearest.some((key) => focusRowByKey(list, key));
  }, [scroller, rows, focusedKey]);
}

/**
 * Scroll compensation for the toolbar above the rows: when it appears or disappears, the rows do not move under the
 * pointer.
 */
function useScrollCompensation() {
  const place = useRef<HTMLDivElement>(null);
  const lastHeight = useRef(0);
  useLayoutEffect(() => {
    const list = place.current?.parentElement;
    // Measuring forces a layout (reflow) of the whole window, so an empty element is not measured.
    const height = place.current?.hasChildNodes() ? place.current.offsetHeight : 0;
    if (!list || height === lastHeight.current) return;
    list.scrollBy(0, height - lastHeight.current);
    list.style.scrollPaddingTop = `${height}px`;
    lastHeight.current = height;
    // The toolbar may cover the row that has just been selected.
    if (height > 0) list.querySelector(':focus')?.scrollIntoView({ block: 'nearest' });
  });
  return place;
}
