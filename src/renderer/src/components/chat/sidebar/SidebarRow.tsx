import { type ComponentProps, type MouseEvent, type ReactNode, useState } from 'react';

import { classNames } from '../../../lib/class-names';
import { IconButton, type IconButtonProps } from '../../ui/Button';

interface SidebarRowProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  /** By this the list finds the row again when it has moved. */
  rowKey: string;
  label: string;
  onClick: (event: MouseEvent) => void;
  /** Belongs to the group above it. */
  isNested?: boolean;
  /** For the header of a group. */
  isExpanded?: boolean;
  isCurrent?: boolean;
  /** Buttons that are there while the pointer or the keyboard is on the row; most rows never need them. */
  actions?: () => ReactNode;
}

/**
 * A row that can be pressed as a whole. The button lies behind what it shows, so that other buttons and fields can stand
 * on the row.
 */
export function SidebarRow({
  rowKey,
  label,
  onClick,
  isNested = false,
  isExpanded,
  isCurrent = false,
  actions,
  className,
  children,
  ...frame
}: SidebarRowProps) {
  const [isPointed, setIsPointed] = useState(false);
  const [hasFocus, setHasFocus] = useState(false);
  /** The row hears it itself: a press may begin on its button and end on one that has only just appeared. */
  const takeClick = (event: MouseEvent) => {
    const isOnRow = event.target instanceof Element && !event.target.closest('input, .list-row-actions');
    if (isOnRow) onClick(event);
  };
  return (
    <div
      className={classNames('list-row', className)}
      data-row={rowKey}
      data-nested={isNested || undefined}
      onClick={takeClick}
      onPointerMove={() => setIsPointed(true)} // rows that scroll by beneath a resting pointer need no buttons
      onPointerLeave={() => setIsPointed(false)}
      onFocus={({ target }) => setHasFocus(target.matches(':focus-visible'))}
      onBlur={({ relatedTarget, currentTarget }) => setHasFocus(currentTarget.contains(relatedTarget))}
      {...frame}
    >
      <button
        type="button"
        tabIndex={-1}
        className="list-row-face"
        aria-label={label}
        aria-expanded={isExpanded}
        aria-current={isCurrent || undefined}
      />
      {actions && (isPointed || hasFocus) && <div className="list-row-actions">{actions()}</div>}
      <div className="list-row-content">{children}</div>
    </div>
  );
}

export function RowAction(props: IconButtonProps) {
  return <IconButton className="size-6 rounded-sm [&>svg]:size-3.5" {...props} />;
}
