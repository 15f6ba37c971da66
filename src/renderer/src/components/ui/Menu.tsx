/*
 * Wraps Radix's drop-down menu in the app's look, so that callers compose a menu from ready-made
 * parts. The outer component ties a trigger to a popup in a portal, and the items, labels,
 * separators and submenus are passed as its children. Radix handles the keyboard, the focus and
 * closing after a selection.
 */
import { Check, ChevronRight } from 'lucide-react';
import { DropdownMenu as Radix } from 'radix-ui';
import type { ComponentProps, ReactElement, ReactNode } from 'react';

import { classNames } from '../../lib/class-names';
import { keepMovedFocus } from '../../lib/keep-moved-focus';
import { rememberFocus } from '../../lib/return-focus';

interface DropdownMenuProps extends Pick<
  ComponentProps<typeof Radix.Content>,
  'side' | 'sideOffset' | 'className' | 'children' | 'onCloseAutoFocus'
> {
  /** The button that opens it. */
  trigger: ReactElement;
  /**
   * Left out, Radix keeps the open state itself. If it is given, `onOpenChange` has to update it,
   * or the menu will not open or close.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

/**
 * A given `onCloseAutoFocus` replaces `keepMovedFocus` instead of running beside it. The remaining
 * properties are spread last, so a caller's `sideOffset` wins over the 4 set here.
 */
export function DropdownMenu({
  trigger,
  open,
  onOpenChange,
  className,
  onCloseAutoFocus = keepMovedFocus,
  ...content
}: DropdownMenuProps) {
  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          ref={rememberFocus}
          align="start"
          sideOffset={4}
          collisionPadding={8}
          className={classNames('ui-popup ui-menu', className)}
          onCloseAutoFocus={onCloseAutoFocus}
          {...content}
        />
      </Radix.Portal>
    </Radix.Root>
  );
}

interface MenuItemProps {
  icon?: ReactNode;
  /** Keys or a short remark at the right end. */
  hint?: ReactNode;
  destructive?: boolean;
  /**
   * The arrow keys pass over such an item, and its `onSelect` is not called.
   */
  disabled?: boolean;
  /** Prevent the event's default to keep the menu open. */
  onSelect?: (event: Event) => void;
  children: ReactNode;
}

/**
 * `disabled` and `onSelect` reach Radix through `rest`. `data-destructive` is left off unless it
 * is true, so a style can test for its mere presence.
 */
export function MenuItem({ icon, hint, destructive, children, ...rest }: MenuItemProps) {
  return (
    <Radix.Item className="ui-menu-item" data-destructive={destructive || undefined} {...rest}>
      {icon}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {hint && <span className="pl-4 text-xs text-faint">{hint}</span>}
    </Radix.Item>
  );
}

interface MenuCheckItemProps extends Omit<MenuItemProps, 'hint' | 'destructive'> {
  /**
   * The item does not toggle itself: the owner changes this value in response to `onSelect`.
   */
  checked: boolean;
}

/** An item that can be on; its check mark stands at the right end. */
export function MenuCheckItem({ icon, checked, children, ...rest }: MenuCheckItemProps) {
  // The check mark is hidden but keeps its space, so the text does not shift when the item is
  // switched.
  return (
    <Radix.CheckboxItem checked={checked} className="ui-menu-item" {...rest}>
      {icon}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      <Check className={classNames('text-primary', !checked && 'invisible')} aria-hidden />
    </Radix.CheckboxItem>
  );
}

interface MenuSubProps {
  label: string;
  icon?: ReactNode;
  children: ReactNode;
}

/** An item that opens a submenu. */
export function MenuSub({ label, icon, children }: MenuSubProps) {
  // The submenu gets a portal of its own, so its popup is not nested in the parent's element and
  // cannot be clipped by it.
  return (
    <Radix.Sub>
      <Radix.SubTrigger className="ui-menu-item">
        {icon}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        <ChevronRight aria-hidden />
      </Radix.SubTrigger>
      <Radix.Portal>
        <Radix.SubContent collisionPadding={8} sideOffset={2} className="ui-popup ui-menu">
          {children}
        </Radix.SubContent>
      </Radix.Portal>
    </Radix.Sub>
  );
}

export function MenuLabel({ children }: { children: ReactNode }) {
  return <Radix.Label className="px-2 pt-1.5 pb-1 text-2xs font-medium text-faint">{children}</Radix.Label>;
}

export function MenuSeparator() {
  return <Radix.Separator className="-mx-1 my-1 h-px bg-border" />;
}
