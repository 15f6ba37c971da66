import { type ComponentProps, useLayoutEffect, useRef } from 'react';

/** A row that can be deleted: the focus then goes on to the next one, and the keyboard keeps its place. */
export function ListRow(props: ComponentProps<'li'>) {
  const row = useRef<HTMLLIElement>(null);
  useLayoutEffect(() => {
    const element = row.current;
    return () => {
      if (element?.contains(document.activeElement)) focusBeside(element);
    };
  }, []);
  return <li ref={row} {...props} />;
}

/** Called before the row leaves the page. Without another row the list's surroundings have a button, such as "Add". */
function focusBeside(row: Element): void {
  const places = [row.nextElementSibling, row.previousElementSibling];
  for (let parent = row.parentElement; parent; parent = parent.parentElement) places.push(parent);
  queueMicrotask(() => {
    const button = places.map((place) => place?.isConnected && place.querySelector('button')).find(Boolean);
    if (button) button.focus({ preventScroll: true });
  });
}
