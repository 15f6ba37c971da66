import { Popover as Radix } from 'radix-ui';
import { type ComponentProps, type ReactElement, useId, useRef } from 'react';

import { classNames } from '../../lib/class-names';
import { keepMovedFocus } from '../../lib/keep-moved-focus';
import { returnFocus } from '../../lib/return-focus';

interface PopoverProps extends Pick<
  ComponentProps<typeof Radix.Content>,
  'align' | 'side' | 'className' | 'children' | 'onEscapeKeyDown' | 'onInteractOutside'
> {
  /** The button that opens it. */
  trigger: ReactElement;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

/** A pop-over with any content beside the button that opened it. */
export function Popover({
  trigger,
  open,
  onOpenChange,
  align = 'start',
  className,
  ...content
}: PopoverProps) {
  const triggerId = useId();
  const opener = useRef<Element | null>(null);
  /** Restores the focus to the button, or to a text editor that still had it when the button was clicked. */
  const giveFocusBack = (event: Event) => {
    keepMovedFocus(event);
    if (event.defaultPrevented || !opener.current?.matches('[contenteditable]')) return;
    event.preventDefault();
    returnFocus(opener.current);
  };
  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild id={triggerId}>
        {trigger}
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          aria-labelledby={triggerId}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          className={classNames('ui-popup ui-popover', className)}
          onOpenAutoFocus={() => {
            opener.current = document.activeElement;
          }}
          onCloseAutoFocus={giveFocusBack}
          {...content}
        />
      </Radix.Portal>
    </Radix.Root>
  );
}
