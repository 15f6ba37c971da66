import { X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { type ReactNode, useLayoutEffect, useRef } from 'react';

import { classNames } from '../../lib/class-names';
import { focusEnd } from '../../lib/focus-end';
import { useLanguage } from '../../lib/language';
import { returnFocus } from '../../lib/return-focus';
import { IconButton } from './Button';

const TEXT = { en: { close: 'Close' }, zh: { close: '关闭' } };

interface DialogProps {
  open: boolean;
  /** The person asked to close: by the close button, Escape or a click beside the dialog. */
  onClose: () => void;
  title: string;
  description?: ReactNode;
  children?: ReactNode;
  /** Buttons at the bottom right; they stay in view while the content scrolls. */
  footer?: ReactNode;
  /** The greatest width in pixels. */
  width?: number;
  /** False: only the dialog's own buttons close it, so that a slip does not lose what was typed. */
  dismissable?: boolean;
  /** No header, no padding: the content draws everything; the title is still read out. */
  bare?: boolean;
  className?: string;
}

/** A modal dialog: traps the focus while it is open and restores it afterwards. */
export function Dialog({
  open,
  onClose,
  title,
  description,
  children,
  footer,
  width = 480,
  dismissable = true,
  bare = false,
  className,
}: DialogProps) {
  const text = TEXT[useLanguage()];
  const opener = useRef<Element | null>(null);
  const keepOpen = (event: Event) => event.preventDefault();
  // Before the content is mounted, which may take the focus at once.
  useLayoutEffect(() => {
    if (open) opener.current = document.activeElement;
  }, [open]);
  return (
    <Radix.Root open={open} onOpenChange={(next) => next || onClose()}>
      <Radix.Portal>
        <Radix.Overlay className="ui-backdrop grid place-items-center p-4 data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in">
          <Radix.Content
            className={classNames(
              'ui-dialog data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
              !bare && 'short:overflow-y-auto',
              className,
            )}
            style={{ maxWidth: width }}
            onOpenAutoFocus={focusFirstField}
            onCloseAutoFocus={(event) => {
              event.preventDefault(); // the library would focus its trigger, which this dialog does not have
              returnFocus(opener.current);
            }}
            onEscapeKeyDown={dismissable ? undefined : keepOpen}
            onInteractOutside={(event) => {
              if (!dismissable || isToast(event.target)) event.preventDefault();
            }}
            {...(description ? {} : { 'aria-describedby': undefined })}
          >
            {bare ? (
              <Radix.Title className="sr-only">{title}</Radix.Title>
            ) : (
              <header className="flex items-start gap-3 px-5 pt-4 pb-3">
                <div className="min-w-0 flex-1">
                  <Radix.Title className="text-lg font-semibold">{title}</Radix.Title>
                  {description && (
                    <Radix.Description className="mt-0.5 text-sm text-muted-foreground">
                      {description}
                    </Radix.Description>
                  )}
                </div>
                <IconButton label={text.close} onClick={onClose} className="-mr-2 size-7">
                  <X />
                </IconButton>
              </header>
            )}
            <div
              className={classNames(
                'min-h-0 flex-1 overflow-y-auto',
                // In a low window the whole dialog scrolls: fixed header and buttons would leave it a single line.
                !bare && 'scroll-in-margin pt-1 pb-5 pl-5 short:flex-none short:overflow-visible short:pr-5',
              )}
            >
              {children}
            </div>
            {footer && (
              <footer className="flex flex-wrap items-center justify-end gap-2 border-t px-5 py-3">
                {footer}
              </footer>
            )}
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** Focuses the first field instead of the close button, which comes first in the tab order. */
function focusFirstField(event: Event): void {
  event.preventDefault();
  const dialog = event.target as HTMLElement;
  if (dialog.contains(document.activeElement)) return; // its content has taken the focus
  const field = dialog.querySelector<HTMLElement>('input:not([type="checkbox"]), textarea, select');
  if (field instanceof HTMLTextAreaElement) focusEnd(field, { preventScroll: true });
  else (field ?? dialog).focus({ preventScroll: true });
}

/** Toasts lie outside every dialog, but a click on one must not close the dialog. */
export const isToast = (target: EventTarget | null) =>
  target instanceof Element && !!target.closest('[data-sonner-toaster]');
