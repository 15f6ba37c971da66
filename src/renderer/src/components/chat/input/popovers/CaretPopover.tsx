import { type ReactNode, useEffect, useRef } from 'react';

import type { PopoverPosition } from './popover-position';

interface CaretPopoverProps {
  position: PopoverPosition;
  label: string;
  /** Id of the highlighted entry; absent when there are no entries. */
  activeId?: string;
  /** As wide as its content when absent. */
  width?: string;
  /** Maximum height; a longer list scrolls. */
  height?: string;
  onClose: () => void;
  children: ReactNode;
}

/** Popover list above the caret. The editor keeps the focus, so that typing can go on. */
export function CaretPopover({
  position,
  label,
  activeId,
  width,
  height,
  onClose,
  children,
}: CaretPopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const close = ({ target }: Event) => {
      const isInside =
        target instanceof Element && (panel.current?.contains(target) || target.closest('[contenteditable]'));
      if (!isInside) onClose();
    };
    document.addEventListener('pointerdown', close, true);
    document.addEventListener('focusin', close);
    return () => {
      document.removeEventListener('pointerdown', close, true);
      document.removeEventListener('focusin', close);
    };
  }, [onClose]);
  useEffect(() => {
    const editor = document.activeElement;
    if (!activeId || !editor?.matches('[contenteditable]')) return;
    editor.setAttribute('aria-activedescendant', activeId);
    return () => editor.removeAttribute('aria-activedescendant');
  }, [activeId]);

  return (
    <div
      ref={panel}
      // A listbox must hold options; the text that nothing was found is a message.
      role={activeId ? 'listbox' : 'status'}
      aria-label={activeId && label}
      onMouseDown={(event) => event.preventDefault()}
      className="absolute z-sticky max-w-full animate-pop-in overflow-y-auto rounded-lg border bg-popover p-1 text-sm text-popover-foreground shadow-popover"
      style={{
        bottom: position.top,
        left: width ? `max(0px, min(${position.left}px, 100% - ${width}))` : position.left,
        width,
        maxHeight: height && `min(${height}, ${position.room}px)`,
      }}
    >
      {children}
    </div>
  );
}

export function NothingFound({ children }: { children: string }) {
  return (
    <div className="flex items-center gap-2 px-2 py-1.5 text-muted-foreground">
      <span className="size-1.5 animate-pulse rounded-full bg-destructive" />
      {children}
    </div>
  );
}
