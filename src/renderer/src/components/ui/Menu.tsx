import { Check, ChevronRight } from 'lucide-react';
import { ContextMenu as RadixContextMenu, DropdownMenu as RadixDropdownMenu } from 'radix-ui';
import { type ComponentProps, createContext, type ReactElement, type ReactNode, useContext } from 'react';

import { classNames } from '../../lib/class-names';
import { keepMovedFocus } from '../../lib/keep-moved-focus';

/** Both kinds of menu hold the same items; each kind brings its own parts for them. */
const Parts = createContext<Pick<typeof RadixDropdownMenu, PartName>>(RadixDropdownMenu);
type PartName =
  | 'Item'
  | 'CheckboxItem'
  | 'ItemIndicator'
  | 'Separator'
  | 'Label'
  | 'Sub'
  | 'SubTrigger'
  | 'SubContent'
  | 'Portal';

interface DropdownMenuProps extends Pick<
  ComponentProps<typeof RadixDropdownMenu.Content>,
  'align' | 'side' | 'sideOffset' | 'className' | 'children' | 'onCloseAutoFocus'
> {
  /** The button that opens it. */
  trigger: ReactElement;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

export function DropdownMenu({
  trigger,
  open,
  onOpenChange,
  align = 'start',
  className,
  onCloseAutoFocus = keepMovedFocus,
  ...content
}: DropdownMenuProps) {
  return (
    <RadixDropdownMenu.Root open={open} onOpenChange={onOpenChange}>
      <RadixDropdownMenu.Trigger asChild>{trigger}</RadixDropdownMenu.Trigger>
      <RadixDropdownMenu.Portal>
        <RadixDropdownMenu.Content
          align={align}
          sideOffset={4}
          collisionPadding={8}
          className={classNames('ui-popup ui-menu', className)}
          onCloseAutoFocus={onCloseAutoFocus}
          {...content}
        />
      </RadixDropdownMenu.Portal>
    </RadixDropdownMenu.Root>
  );
}

interface ContextMenuProps {
  /** The element whose right click opens the menu. */
  target: ReactElement;
  onOpenChange?: (open: boolean) => void;
  className?: string;
  children: ReactNode;
}

export function ContextMenu({ target, onOpenChange, className, children }: ContextMenuProps) {
  return (
    <RadixContextMenu.Root onOpenChange={onOpenChange}>
      <RadixContextMenu.Trigger asChild>{target}</RadixContextMenu.Trigger>
      <RadixContextMenu.Portal>
        <RadixContextMenu.Content
          collisionPadding={8}
          className={classNames('ui-popup ui-menu', className)}
          onCloseAutoFocus={keepMovedFocus}
        >
          <Parts value={RadixContextMenu}>{children}</Parts>
        </RadixContextMenu.Content>
      </RadixContextMenu.Portal>
    </RadixContextMenu.Root>
  );
}

interface MenuItemProps {
  icon?: ReactNode;
  /** Keys or a short remark at the right end. */
  hint?: ReactNode;
  destructive?: boolean;
  disabled?: boolean;
  /** Prevent the event's default to keep the menu open. */
  onSelect?: (event: Event) => void;
  className?: string;
  children: ReactNode;
}

export function MenuItem({ icon, hint, destructive, children, className, ...rest }: MenuItemProps) {
  const { Item } = useContext(Parts);
  return (
    <Item
      className={classNames('ui-menu-item', className)}
      data-destructive={destructive || undefined}
      {...rest}
    >
      {icon}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {hint && <span className="pl-4 text-xs text-faint">{hint}</span>}
    </Item>
  );
}

interface MenuCheckItemProps extends Omit<MenuItemProps, 'destructive'> {
  checked: boolean;
}

/** An item that can be on; its check mark stands at the right end. */
export function MenuCheckItem({ icon, hint, checked, children, className, ...rest }: MenuCheckItemProps) {
  const { CheckboxItem } = useContext(Parts);
  return (
    <CheckboxItem checked={checked} className={classNames('ui-menu-item', className)} {...rest}>
      {icon}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {hint && <span className="pl-4 text-xs text-faint">{hint}</span>}
      <Check className={classNames('text-primary', !checked && 'invisible')} aria-hidden />
    </CheckboxItem>
  );
}

interface MenuSubProps {
  label: string;
  icon?: ReactNode;
  disabled?: boolean;
  children: ReactNode;
}

/** An item that opens a menu of its own. */
export function MenuSub({ label, icon, disabled, children }: MenuSubProps) {
  const { Sub, SubTrigger, SubContent, Portal } = useContext(Parts);
  return (
    <Sub>
      <SubTrigger disabled={disabled} className="ui-menu-item">
        {icon}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        <ChevronRight aria-hidden />
      </SubTrigger>
      <Portal>
        <SubContent collisionPadding={8} sideOffset={2} className="ui-popup ui-menu">
          {children}
        </SubContent>
      </Portal>
    </Sub>
  );
}

export function MenuLabel({ children }: { children: ReactNode }) {
  const { Label } = useContext(Parts);
  return <Label className="px-2 pt-1.5 pb-1 text-2xs font-medium text-faint">{children}</Label>;
}

export function MenuSeparator() {
  const { Separator } = useContext(Parts);
  return <Separator className="-mx-1 my-1 h-px bg-border" />;
}
