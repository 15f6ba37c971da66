import { type ComponentProps, type MouseEvent, type ReactNode, useState } from 'react';

import { classNames } from '../../../lib/class-names';
import { IconButton, type IconButtonProps } from '../../ui/Button';

interface SidebarRowProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  /** Identifies the row in the DOM, e.g. to restore its focus. */
  rowKey: string;
  label: string;
  onClick: (event: MouseEvent) => void;
  /** Belongs to the group above it. */
  isNested?: boolean;
  /** For the header of a group. */
  isExpanded?: boolean;
  isCurrent?: boolean;
  /**
   * Buttons that are only rendered while the pointer or the keyboard focus is on the row, because most rows never
   * need them.
   */
  actions?: () => ReactNode;
}

/**
 * A row that is clickable as a whole. Its button lies behind the content, so that the row can hold other buttons and
 * fields.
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
  /**
   * The click handler is on the row, not on its button: a press may begin on the button and end on an action that has
   * just appeared.
   */
  const handleClick = (event: MouseEvent) => {
    const isOnRow = event.target instanceof Element && !event.target.closest('input, .list-row-actions');
    if (isOnRow) onClick(event);
  };
  return (
    <div
      className={classNames('list-row', className)}
      data-row={rowKey}
      data-nested={isNested || undefined}
      onClick={handleClick}
      onPointerMove={() => setIsPointed(true)} // not on enter: rows that scroll past a resting pointer need no buttons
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
