import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';

/** The caret as character offsets: a DOM range loses its position while the editor is detached. */
interface Caret {
  field: HTMLElement;
  selection?: [Node, number, Node, number];
}

/**
 * Moves a part of the screen to another place in the DOM without a remount (reparenting through a portal). `place`
 * can be rendered in different places and shows the content, which keeps its typed text and the caret. `content` must
 * always be rendered at the same spot.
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
    if (caret.current) restoreCaret(caret.current);
    return () => {
      caret.current = readCaret(element);
    };
  }, [element, caret]);
  return <div ref={place} />;
}

function readCaret(element: HTMLElement): Caret | null {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement) || !element.contains(field)) return null;
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return {
    field,
    selection: range && [range.startContainer, range.startOffset, range.endContainer, range.endOffset],
  };
}

function restoreCaret({ field, selection }: Caret): void {
  field.focus({ preventScroll: true });
  if (selection) getSelection()?.setBaseAndExtent(...selection);
}
