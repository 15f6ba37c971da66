import { useLayoutEffect, useRef } from 'react';

/** Prevents a layout shift during a new fetch: the element keeps at least its last height while it waits. */
export function useSteadyHeight(isWaiting: boolean) {
  const element = useRef<HTMLDivElement>(null);
  const height = useRef(0);
  useLayoutEffect(() => {
    if (!element.current) return;
    element.current.style.minHeight = isWaiting ? `${height.current}px` : '';
    if (!isWaiting) height.current = element.current.offsetHeight;
  });
  return element;
}
