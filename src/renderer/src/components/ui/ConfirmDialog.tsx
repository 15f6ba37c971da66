/*
 * Asks a modal question in a portal on the document body and reports the answer through two
 * callbacks. The outer component mounts the question only while `open` is true, so each opening
 * starts with fresh state. Radix's internal layers handle Escape, turn off pointer events outside
 * and trap the focus. On unmounting, the focus goes back to the element that had it before.
 */
import { TriangleAlert } from 'lucide-react';
import { DismissableLayer, FocusScope } from 'radix-ui/internal';
import { useId, useState } from 'react';
import { createPortal } from 'react-dom';

import { classNames } from '../../lib/class-names';
import { useText } from '../../lib/language';
import { returnFocus } from '../../lib/return-focus';
import { Button } from './Button';

/** For buttons without a label of their own. */
export const ANSWERS = {
  en: { ok: 'OK', cancel: 'Cancel' },
  zh: { ok: '确认', cancel: '取消' },
};

export interface ConfirmDialogProps {
  open: boolean;
  title: string;
  /**
   * Line breaks in it are kept. Without it the title is centred beside the icon and
   * `aria-describedby` is left out.
   */
  description?: string;
  /**
   * When left out, the button says OK in the window's language.
   */
  confirmLabel?: string;
  /** Null for a message that can only be confirmed. */
  cancelLabel?: string | null;
  /**
   * Both special variants show the icon, but only `destructive` also changes the confirm button.
   */
  variant?: 'default' | 'destructive' | 'warning';
  onConfirm: () => void;
  /**
   * Called by the cancel button, by Escape and by a click on the backdrop. The last two work even
   * when `cancelLabel` is null, so a message without a cancel button still needs a handler that
   * closes it.
   */
  onCancel: () => void;
}

/** A confirmation dialog. The parent closes it, whatever the answer was. */
export function ConfirmDialog({ open, ...question }: ConfirmDialogProps) {
  // Unmounts instead of hiding, since it is the unmounting that gives the focus back.
  return open ? createPortal(<Question {...question} />, document.body) : null;
}

function Question({
  title,
  description,
  confirmLabel,
  cancelLabel,
  variant = 'default',
  onConfirm,
  onCancel,
}: Omit<ConfirmDialogProps, 'open'>) {
  const text = useText(ANSWERS);
  // Prefix for the ids of title and description, which keeps them unique when several dialogs are
  // mounted.
  const id = useId();
  // Read in the state initialiser, during the first render, because the focus scope moves the
  // focus into the dialog once it is mounted. Later renders keep this first value.
  const [opener] = useState(() => document.activeElement);
  return (
    // Escape is handled without preventDefault, so a sheet underneath closes together with the dialog.
    <DismissableLayer.Root disableOutsidePointerEvents onEscapeKeyDown={onCancel}>
      <div className="fixed inset-0 z-overlay grid place-items-center p-4">
        <div
          className="ui-backdrop animate-fade-in"
          onClick={onCancel}
          onMouseDown={(event) => event.preventDefault()} // keeps the focus in the question
          aria-hidden
        />
        <FocusScope.Root
          asChild
          trapped
          loop
          onUnmountAutoFocus={(event) => {
            event.preventDefault(); // the library would focus an item of the menu that asked, which is gone
            returnFocus(opener);
          }}
        >
          <div
            role="alertdialog"
            aria-modal
            aria-labelledby={`${id}title`}
            aria-describedby={description ? `${id}description` : undefined}
            className="ui-dialog z-overlay max-w-sm animate-pop-in overflow-y-auto p-5"
          >
            <div className="flex items-start gap-3.5">
              {variant !== 'default' && (
                <span
                  className={classNames(
                    'grid size-9 shrink-0 place-items-center rounded-full',
                    variant === 'destructive'
                      ? 'bg-destructive/10 text-destructive'
                      : 'bg-warning/10 text-warning',
                  )}
                >
                  <TriangleAlert className="size-4.5" aria-hidden />
                </span>
              )}
              <div
                className={classNames(
                  'min-w-0 flex-1',
                  variant !== 'default' && !description && 'self-center',
                )}
              >
                <h2 id={`${id}title`} className="text-base font-semibold">
                  {title}
                </h2>
                {description && (
                  <p
                    id={`${id}description`}
                    className="mt-1 text-sm whitespace-pre-line text-muted-foreground"
                  >
                    {description}
                  </p>
                )}
              </div>
            </div>
            <div className="mt-5 flex flex-wrap justify-end gap-2">
              {cancelLabel !== null && (
                <Button variant="outline" size="sm" onClick={onCancel}>
                  {cancelLabel ?? text.cancel}
                </Button>
              )}
              <Button
                variant={variant === 'destructive' ? 'destructive' : 'default'}
                size="sm"
                onClick={onConfirm}
              >
                {confirmLabel ?? text.ok}
              </Button>
            </div>
          </div>
        </FocusScope.Root>
      </div>
    </DismissableLayer.Root>
  );
}
