import type { ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

interface NavButtonProps {
  active: boolean;
  count: number;
  label: string;
  icon?: ReactNode;
  onClick: () => void;
}

/** Filters the memories by a source. */
export const SourceNavButton = (props: NavButtonProps) => (
  <NavRow {...props} className="aria-pressed:bg-primary aria-pressed:text-primary-foreground" />
);

/** Filters the memories by a layer. */
export const LayerToggleChip = (props: NavButtonProps) => (
  <NavRow
    {...props}
    className="border border-transparent aria-pressed:border-primary aria-pressed:bg-primary/10 aria-pressed:text-primary"
  />
);

function NavRow({ active, count, label, icon, onClick, className }: NavButtonProps & { className: string }) {
  return (
    <button
      type="button"
      aria-pressed={active}
      onClick={onClick}
      className={classNames(
        'flex h-8 w-full items-center gap-2 rounded-md px-2.5 text-left text-sm transition-colors select-none not-aria-pressed:hover:bg-accent [&>svg]:size-3.5 [&>svg]:shrink-0',
        className,
      )}
    >
      {icon}
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <span className="text-xs tabular-nums">{count}</span>
    </button>
  );
}

interface ViewTabButtonProps {
  active: boolean;
  onClick: () => void;
  children: ReactNode;
}

/** One half of the switch between the two views. */
export function ViewTabButton({ active, onClick, children }: ViewTabButtonProps) {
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
