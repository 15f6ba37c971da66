import { FocusScope } from 'radix-ui/internal';
import { type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';

import { classNames } from '../../lib/class-names';

const SLIDE_MS = 300;

interface SheetProps {
  open: boolean;
  /** Called with false when the person asks to close; the parent then sets `open`. */
  onOpenChange: (open: boolean) => void;
  children?: ReactNode;
  className?: string;
  width?: number | string;
  /** What the sheet shows, for assistive technology. */
  label?: string;
}

/** A panel that slides in over the right edge of the window. */
export function Sheet({ open, onOpenChange, children, className, width = 480, label }: SheetProps) {
  const { mounted, visible } = useSlide(open);
  // While the sheet slides out, clicks are already meant for what lies below, except the second one on the backdrop.
  const [isBackdropPressed, setIsBackdropPressed] = useState(false);
  const letsClicksThrough = !open && !isBackdropPressed && 'pointer-events-none';

  useEffect(() => {
    if (!mounted) return;
    const closeOnEscape = (event: KeyboardEvent) => {
      // A menu or a dialog in front of the sheet handles Escape itself and calls preventDefault.
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      setIsBackdropPressed(false);
      onOpenChange(false);
    };
    window.addEventListener('keydown', closeOnEscape);
    return () => window.removeEventListener('keydown', closeOnEscape);
  }, [mounted, onOpenChange]);

  if (!mounted) return null;
  return createPortal(
    <>
      <div
        className={classNames(
          'ui-backdrop transition-opacity duration-slow',
          !visible && 'opacity-0',
          letsClicksThrough,
        )}
        onClick={() => {
          setIsBackdropPressed(true);
          onOpenChange(false);
        }}
        onMouseDown={(event) => event.preventDefault()} // keeps the focus in the sheet
        aria-hidden
      />
      <FocusScope.Root asChild trapped={open} loop>
        <div
          role="dialog"
          aria-modal
          aria-label={label}
          className={classNames('ui-sheet', letsClicksThrough, className)}
          data-visible={visible}
          style={{ width }}
        >
          {children}
        </div>
      </FocusScope.Root>
    </>,
    document.body,
  );
}

/**
 * Delays mounting and unmounting for the CSS transition: the sheet is rendered once outside the window before it slides
 * in, and stays mounted while it slides out.
 */
function useSlide(open: boolean): { mounted: boolean; visible: boolean } {
  const [drawn, setDrawn] = useState(false);
  useEffect(() => {
    if (open) {
      let frame = requestAnimationFrame(() => {
        frame = requestAnimationFrame(() => setDrawn(true));
      });
      return () => cancelAnimationFrame(frame);
    }
    const timer = setTimeout(() => setDrawn(false), SLIDE_MS);
    return () => clearTimeout(timer);
  }, [open]);
  return { mounted: open || drawn, visible: open && drawn };
}
