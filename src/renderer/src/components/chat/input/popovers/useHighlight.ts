import { type PointerEvent, useEffect, useId, useRef, useState } from 'react';

interface HighlightOptions {
  onClose?: () => void;
  /** More entries are on their way, so that Enter waits for them while the list is empty. */
  isLoading?: boolean;
  /** Nothing is shown, and all keys belong to the text. */
  isHidden?: boolean;
}

/**
 * Keyboard navigation (arrow keys, Enter, Escape) in a list while the focus stays in the editor or a search field:
 * hence the key listener on the window, which comes before that of the field. A key that it takes is defaultPrevented.
 * Ignores keys during an IME composition. Returns the props of each entry and, for aria-activedescendant, the id of
 * the highlighted one.
 */
export function useHighlight(
  count: number,
  onChoose: (index: number) => void,
  { onClose, isLoading = false, isHidden = false }: HighlightOptions = {},
) {
  const listId = useId();
  const [highlighted, setHighlighted] = useState(0);
  const [lastCount, setLastCount] = useState(count);
  if (count !== lastCount) {
    setLastCount(count);
    setHighlighted(0);
  }

  const waitingKey = useRef<KeyboardEvent>(null);
  useEffect(() => {
    if (isHidden) return;
    const takeKey = (event: KeyboardEvent) => {
      waitingKey.current = null; // the text goes on
      if (event.isComposing || event.keyCode === 229) return;
      if (event.key === 'Escape') onClose?.();
      if (event.key === 'ArrowDown') setHighlighted((index) => Math.max(0, Math.min(index + 1, count - 1)));
      else if (event.key === 'ArrowUp') setHighlighted((index) => Math.max(0, index - 1));
      else if (event.key === 'Enter' && count > 0) onChoose(highlighted);
      else if (event.key === 'Enter' && isLoading) waitingKey.current = event;
      else return;
      event.preventDefault();
    };
    window.addEventListener('keydown', takeKey, true);
    return () => window.removeEventListener('keydown', takeKey, true);
  }, [count, highlighted, onChoose, onClose, isLoading, isHidden]);

  // After the effect above: the key now chooses an entry or, without any, goes to the field.
  useEffect(() => {
    const event = waitingKey.current;
    if (!event || isLoading) return;
    waitingKey.current = null;
    event.target?.dispatchEvent(new KeyboardEvent(event.type, event));
  }, [isLoading]);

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
