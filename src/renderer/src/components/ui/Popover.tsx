import { Popover as Radix } from 'radix-ui';
import type { ComponentProps, ReactElement } from 'react';

import { classNames } from '../../lib/class-names';
import { keepMovedFocus } from '../../lib/keep-moved-focus';

interface PopoverProps extends Pick<
  ComponentProps<typeof Radix.Content>,
  | 'align'
  | 'side'
  | 'sideOffset'
  | 'className'
  | 'children'
  | 'onOpenAutoFocus'
  | 'onCloseAutoFocus'
  | 'onEscapeKeyDown'
> {
  /** The button that opens it. */
  trigger: ReactElement;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

/** Free content in a small layer beside the button that opened it. */
export function Popover({
  trigger,
  open,
  onOpenChange,
  align = 'start',
  sideOffset = 6,
  className,
  onCloseAutoFocus = keepMovedFocus,
  ...content
}: PopoverProps) {
  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          align={align}
          sideOffset={sideOffset}
          collisionPadding={8}
          className={classNames('ui-popup ui-popover', className)}
          onCloseAutoFocus={onCloseAutoFocus}
          {...content}
        />
      </Radix.Portal>
    </Radix.Root>
  );
}
