import { type PointerEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react';

/** Within this time after its last change nobody has read the list. */
const READING_TIME_MS = 400;

interface HighlightOptions {
  onClose?: () => void;
  /** More entries are on their way, so that Enter waits for them while the list is empty. */
  isLoading?: boolean;
  /** Nothing is shown, and all keys belong to the text. */
  isHidden?: boolean;
  /** What was typed, where it may as well be text, as in "with @Anna": Enter right after it chooses only a likely entry. */
  query?: string;
  isLikely?: (index: number) => boolean;
  /** The entry that is called just like the query, or -1. An Enter that came before the list chooses no other one. */
  named?: number;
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
  {
    onClose,
    isLoading = false,
    isHidden = false,
    query,
    named = -1,
    isLikely = () => true,
  }: HighlightOptions = {},
) {
  const listId = useId();
  const [highlighted, setHighlighted] = useState(0);
  const [last, setLast] = useState({ count, query });
  if (count !== last.count || query !== last.query) {
    setLast({ count, query });
    setHighlighted(0); // a long list has the same length for every query
  }

  const changedAt = useRef(0);
  useEffect(() => {
    changedAt.current = performance.now();
  }, [query, isLoading]);

  const waitingKey = useRef<KeyboardEvent>(null);
  const takeKey = useEffectEvent((event: KeyboardEvent) => {
    waitingKey.current = null; // the text goes on
    if (event.isComposing || event.keyCode === 229) return;
    if (event.key === 'Escape') onClose?.();
    if (event.key === 'ArrowDown') setHighlighted((index) => Math.max(0, Math.min(index + 1, count - 1)));
    else if (event.key === 'ArrowUp') setHighlighted((index) => Math.max(0, index - 1));
    else if (event.key === 'Enter' && isLoading && highlighted === 0) waitingKey.current = event;
    else if (event.key === 'Enter' && count > 0) {
      const isRead = highlighted > 0 || event.timeStamp - changedAt.current > READING_TIME_MS;
      if (isRead || isLikely(highlighted)) onChoose(highlighted);
    } else return;
    event.preventDefault();
  });
  useEffect(() => {
    if (isHidden) return;
    const listen = (event: KeyboardEvent) => takeKey(event);
    window.addEventListener('keydown', listen, true);
    return () => window.removeEventListener('keydown', listen, true);
  }, [isHidden]);

  const takeWaitingKey = useEffectEvent((event: KeyboardEvent) => {
    if (named >= 0) onChoose(named);
    else if (count === 0) event.target?.dispatchEvent(new KeyboardEvent(event.type, event)); // it belongs to the field
  });
  useEffect(() => {
    const event = waitingKey.current;
    if (!event || isLoading) return;
    waitingKey.current = null;
    takeWaitingKey(event);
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
