/*
 * Buttons for choosing what the memory screen shows: rows with an icon, a label and a count for
 * the filters, and a tab for switching views. Both filter buttons render the same NavRow. None of
 * them holds state; the parent passes active and reacts to onClick.
 */
import type { ReactNode } from 'react';

interface NavButtonProps {
  active: boolean;
  count: number;
  label: string;
  icon?: ReactNode;
  onClick: () => void;
}

/** Filters the memories by a source. */
export const SourceNavButton = (props: NavButtonProps) => <NavRow {...props} />;

/** Filters the memories by a layer. */
export const LayerToggleChip = (props: NavButtonProps) => <NavRow {...props} />;

/**
 * The count sits in its own span, so a long label is cut off before the number is.
 */
const NavRow = ({ active, count, label, icon, onClick }: NavButtonProps) => (
  <button type="button" aria-pressed={active} onClick={onClick} className="ui-entry [&>svg]:size-3.5">
    {icon}
    <span className="min-w-0 flex-1 truncate">{label}</span>
    <span className="text-xs tabular-nums">{count}</span>
  </button>
);

interface ViewTabButtonProps {
  active: boolean;
  onClick: () => void;
  children: ReactNode;
}

/** One half of the switch between the two views. */
export function ViewTabButton({ active, onClick, children }: ViewTabButtonProps) {
  // The selected look hangs on the aria-pressed variants in the class list, so the attribute is
  // needed for the styling as well as for screen readers.
  return (
    <button
      type="button"
      aria-pressed={active}
      onClick={onClick}
      className="h-7 truncate rounded-sm px-3 text-sm text-muted-foreground transition-colors select-none hover:text-foreground aria-pressed:bg-background aria-pressed:font-medium aria-pressed:text-foreground aria-pressed:shadow-raised dark:aria-pressed:bg-secondary"
    >
      {children}
    </button>
  );
}
