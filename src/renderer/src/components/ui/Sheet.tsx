import { FocusScope } from 'radix-ui/internal';
import { type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';

import { classNames } from '../../lib/class-names';

const SLIDE_MS = 300;
/** For this long a click may have been on its way before the sheet appeared. */
const SURPRISE_MS = 1_000;

interface SheetProps {
  open: boolean;
  /** Called with false when the person asks to close; the parent then sets `open`. */
  onOpenChange: (open: boolean) => void;
  children?: ReactNode;
  className?: string;
  width?: number | string;
  /** What the sheet shows, for assistive technology. */
  label?: string;
  /** It opens by itself: a click that was on its way reaches what lies below, and closes the sheet. */
  isUnexpected?: boolean;
}

/** A panel that slides in over the right edge of the window. */
export function Sheet({
  open,
  onOpenChange,
  children,
  className,
  width = 480,
  label,
  isUnexpected = false,
}: SheetProps) {
  const { mounted, visible } = useSlide(open);
  // While the sheet slides out, clicks are already meant for what lies below, except the second one on the backdrop.
  const [isBackdropPressed, setIsBackdropPressed] = useState(false);
  const isSurprise = useSurprise(open && isUnexpected, onOpenChange);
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
          isSurprise && 'pointer-events-none',
        )}
        onClick={({ clientX, clientY }) => {
          const view = findOtherView(clientX, clientY);
          if (view) return view.click();
          setIsBackdropPressed(true);
          onOpenChange(false);
        }}
        onMouseDown={(event) => event.preventDefault()} // keeps the focus in the sheet
        aria-hidden
      />
      <FocusScope.Root asChild trapped={open} loop onMountAutoFocus={focusSheet}>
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

/** The way to another view stays open beside a sheet: what was typed in it is there again afterwards. */
const findOtherView = (x: number, y: number) =>
  document
    .elementsFromPoint(x, y)
    .find((element): element is HTMLElement => element.matches('[data-view]:not([aria-current])'));

/** Focuses the sheet itself where its first button is a switch, which the next blank would turn off. */
function focusSheet(event: Event): void {
  const sheet = event.currentTarget as HTMLElement;
  if (!sheet.querySelector('button')?.matches('[role=switch]')) return;
  event.preventDefault();
  sheet.focus({ preventScroll: true });
}

/** True shortly after a sheet has opened by itself; a click beside it then closes it. */
function useSurprise(isUnexpected: boolean, onOpenChange: SheetProps['onOpenChange']): boolean {
  const [isOver, setIsOver] = useState(false);
  const isSurprise = isUnexpected && !isOver;
  useEffect(() => {
    if (!isUnexpected) return;
    const timer = setTimeout(() => setIsOver(true), SURPRISE_MS);
    return () => {
      clearTimeout(timer);
      setIsOver(false);
    };
  }, [isUnexpected]);
  useEffect(() => {
    if (!isSurprise) return;
    const close = ({ target }: Event) => {
      if (target instanceof Element && !target.closest('[role=dialog]')) onOpenChange(false);
    };
    window.addEventListener('pointerdown', close);
    return () => window.removeEventListener('pointerdown', close);
  }, [isSurprise, onOpenChange]);
  return isSurprise;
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
