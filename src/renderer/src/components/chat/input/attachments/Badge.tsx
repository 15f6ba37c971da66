/*
 * Draws one attachment as a small focusable group that works by mouse and by keyboard. A click or
 * Enter calls `onClick`, while the inner button, Delete and Backspace call `onRemove`. The badge
 * does not remove itself; that is left to the parent.
 */
import { X } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';

import { useText } from '../../../../lib/language';
import { passFocusOn } from '../pass-focus-on';

const REMOVE = { en: 'Remove', zh: '移除' };

interface BadgeProps {
  icon: ReactNode;
  /** Its tooltip. */
  title?: string;
  onRemove: () => void;
  /**
   * Without it, a click and Enter have no effect, but the badge can still be removed.
   */
  onClick?: () => void;
  children: ReactNode;
}

/** Badge of an attachment. On hover its icon becomes the remove button. */
export function Badge({ icon, title, onRemove, onClick, children }: BadgeProps) {
  const remove = useText(REMOVE);
  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Enter') onClick?.();
    if (event.key !== 'Delete' && event.key !== 'Backspace') return;
    event.preventDefault(); // else the key would also delete in the element that gets the focus
    // Comes before `onRemove`, while the badge is still in place and holds the focus.
    passFocusOn(event.currentTarget);
    onRemove();
  };
  return (
    <div
      role="group"
      tabIndex={0}
      aria-label={title}
      data-tip={title}
      onClick={onClick}
      onKeyDown={handleKeyDown}
      className="group flex h-6 max-w-56 min-w-0 items-center gap-1 rounded-sm bg-muted pr-2 pl-1 text-xs text-muted-foreground transition-colors hover:text-foreground"
    >
      <span className="grid size-4 shrink-0 place-items-center group-focus-within:hidden group-hover:hidden">
        {icon}
      </span>
      <button
        type="button"
        tabIndex={-1}
        aria-label={remove}
        className="relative hidden size-4 shrink-0 after:absolute after:-inset-1 place-items-center rounded-xs group-focus-within:grid group-hover:grid hover:bg-accent"
        onClick={(event) => {
          // The button lies inside the clickable group, so without this a click on it would bubble
          // up and also run `onClick` for the attachment being removed.
          event.stopPropagation();
          onRemove();
        }}
      >
        <X className="size-3" />
      </button>
      {children}
    </div>
  );
}
