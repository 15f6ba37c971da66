import { type PointerEvent, useEffect, useId, useState } from 'react';

/**
 * The highlighted entry of a list whose keys are typed elsewhere: the caret stays in the editor or in a search field,
 * so the whole window is listened to. Keys that an input method is using are left to it. Answers the properties of each
 * entry, and the id of the highlighted one, which tells a screen reader what the keys are at.
 */
export function useHighlight(count: number, onChoose: (index: number) => void, onClose?: () => void) {
  const listId = useId();
  const [highlighted, setHighlighted] = useState(0);
  const [lastCount, setLastCount] = useState(count);
  if (count !== lastCount) {
    setLastCount(count);
    setHighlighted(0);
  }

  useEffect(() => {
    const takeKey = (event: KeyboardEvent) => {
      if (event.isComposing || event.keyCode === 229) return;
      if (event.key === 'Escape') onClose?.();
      if (event.key === 'ArrowDown') setHighlighted((index) => Math.max(0, Math.min(index + 1, count - 1)));
      else if (event.key === 'ArrowUp') setHighlighted((index) => Math.max(0, index - 1));
      else if (event.key === 'Enter' && count > 0) onChoose(highlighted);
      else return;
      event.preventDefault();
    };
    window.addEventListener('keydown', takeKey);
    return () => window.removeEventListener('keydown', takeKey);
  }, [count, highlighted, onChoose, onClose]);

  /** For each entry: keeps it in sight while it is highlighted, and highlights it under the moving pointer. */
  const entryProps = (index: number) => ({
    id: `${listId}${index}`,
    role: 'option',
    'aria-selected': index === highlighted,
    'data-highlighted': index === highlighted ? '' : undefined,
    ref: index === highlighted ? keepInSight : undefined,
    // A list that scrolls under a resting pointer also reports a move.
    onPointerMove: (event: PointerEvent) => {
      if (event.movementX || event.movementY) setHighlighted(index);
    },
    onClick: () => onChoose(index),
  });
  return { entryProps, activeId: count > 0 ? `${listId}${highlighted}` : undefined };
}

const keepInSight = (entry: Element | null): void => entry?.scrollIntoView({ block: 'nearest' });
