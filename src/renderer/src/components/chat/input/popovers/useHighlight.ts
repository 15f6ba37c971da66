import { type PointerEvent, useEffect, useEffectEvent, useId, useState } from 'react';

interface HighlightOptions {
  /** What was typed. The first entry is highlighted when it changes. */
  query: string;
  onClose?: () => void;
  /** More entries are on their way: Enter does nothing while there is none. */
  isLoading?: boolean;
}

/**
 * Keyboard navigation (arrow keys, Enter, Escape) in a list while the focus stays in the editor or a search field:
 * hence the key listener on the window, which comes before that of the field. A key that it takes is defaultPrevented; with an
 * empty list they belong to the field. Ignores keys during an IME composition. Returns the props of each entry and, for
 * aria-activedescendant, the id of the highlighted one.
 */
export function useHighlight(
  count: number,
  onChoose: (index: number) => void,
  { query, onClose, isLoading = false }: HighlightOptions,
) {
  const listId = useId();
  const [highlighted, setHighlighted] = useState(0);
  const [last, setLast] = useState({ count, query });
  if (count !== last.count || query !== last.query) {
    setLast({ count, query });
    setHighlighted(0);
  }

  const takeKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.isComposing || event.keyCode === 229) return;
    if (event.key === 'Escape') onClose?.();
    if (event.key === 'Enter' && count === 0 && isLoading) return event.preventDefault();
    if (count === 0) return;
    if (event.key === 'ArrowDown') setHighlighted(Math.min(highlighted + 1, count - 1));
    else if (event.key === 'ArrowUp') setHighlighted(Math.max(0, highlighted - 1));
    else if (event.key === 'Enter') onChoose(highlighted);
    else return;
    event.preventDefault();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => takeKey(event);
    window.addEventListener('keydown', listen, true);
    return () => window.removeEventListener('keydown', listen, true);
  }, []);

  /** Props of an entry: it scrolls into view when highlighted, and is highlighted on hover. */
  const entryProps = (index: number) => ({
    id: `${listId}${index}`,
    role: 'option',
    'aria-selected': index === highlighted,
    'data-highlighted': index === highlighted ? '' : undefined,
    ref: index === highlighted ? keepInSight : undefined,
    // Scrolling under a resting pointer fires pointermove, too, but without movement.
    onPointerMove: (event: PointerEvent) => {
      if (event.movementX || event.movementY) setHighlighted(index);
    },
    onClick: () => onChoose(index),
  });
  return { entryProps, activeId: count > 0 ? `${listId}${highlighted}` : undefined };
}

const keepInSight = (entry: Element | null): void => entry?.scrollIntoView({ block: 'nearest' });
