import { useLayoutEffect, useRef } from 'react';

/** Keeps an element from shrinking while it waits for an answer: what is fetched anew mostly fills the same room. */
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
