import { useEffect, useRef } from 'react';

/** The ref of a row that scrolls into view when it is selected. */
export function useRevealed(isSelected: boolean) {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isSelected) element.current?.scrollIntoView({ block: 'nearest' });
  }, [isSelected]);
  return element;
}
