import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';

/** The caret, in numbers: a range of the browser would forget its place while the content is nowhere. */
interface Caret {
  field: HTMLElement;
  selection?: [Node, number, Node, number];
}

/**
 * Lets one piece of the screen change its place without being made anew: `place` can stand now here, now there, and what
 * was typed in the content moves along, with the caret. `content` itself is drawn beside it, always at the same spot.
 */
export function useMovable(children: ReactNode): { content: ReactNode; place: ReactNode } {
  const [element] = useState(() => document.createElement('div'));
  const caret = useRef<Caret | null>(null);
  const [place] = useState(() => <Place element={element} caret={caret} />);
  return { content: createPortal(children, element), place };
}

function Place({ element, caret }: { element: HTMLElement; caret: { current: Caret | null } }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    place.current?.append(element);
    if (caret.current) putCaret(caret.current);
    return () => {
      caret.current = findCaret(element);
    };
  }, [element, caret]);
  return <div ref={place} />;
}

function findCaret(element: HTMLElement): Caret | null {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement) || !element.contains(field)) return null;
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return {
    field,
    selection: range && [range.startContainer, range.startOffset, range.endContainer, range.endOffset],
  };
}

function putCaret({ field, selection }: Caret): void {
  field.focus({ preventScroll: true });
  if (selection) getSelection()?.setBaseAndExtent(...selection);
}
