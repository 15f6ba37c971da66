import { type ComponentProps, useLayoutEffect, useRef } from 'react';

/** A row that can be deleted. */
export const ListRow = (props: ComponentProps<'li'>) => <li ref={usePassingFocus()} {...props} />;

/** For an element that may go while it has the focus: the next one gets it then, and the keyboard keeps its place. */
export function usePassingFocus<Kind extends Element>() {
  const row = useRef<Kind>(null);
  useLayoutEffect(() => {
    const element = row.current;
    return () => {
      if (element?.contains(document.activeElement)) focusBeside(element);
    };
  }, []);
  return row;
}

/** Called before the row leaves the page. Without another row the list's surroundings have a button, such as "Add". */
function focusBeside(row: Element): void {
  const list = [...(row.parentElement?.children ?? [])];
  const place = list.indexOf(row);
  // Only other rows: a notice that the list is empty may stand between them already.
  const places = [...list.slice(place + 1), ...list.slice(0, place).reverse()].filter(
    ({ tagName }) => tagName === row.tagName,
  );
  for (let parent = row.parentElement; parent; parent = parent.parentElement) places.push(parent);
  queueMicrotask(() => {
    const button = places.map((near) => near.isConnected && near.querySelector('button')).find(Boolean);
    if (button) button.focus({ preventScroll: true });
  });
}
