import { Children, type ReactNode } from 'react';

interface ListGroupProps {
  icon?: ReactNode;
  label: string;
  children: ReactNode;
}

/** Titled group of options in a listbox, set off from the group before it by a line. Hidden without options. */
export function ListGroup({ icon, label, children }: ListGroupProps) {
  if (Children.count(children) === 0) return null;
  return (
    <div role="group" aria-label={label} className="not-first:mt-1 not-first:border-t not-first:pt-1">
      <div aria-hidden className="flex items-center gap-1.5 px-2 pt-1.5 pb-1 text-2xs font-medium text-faint">
        {icon} {label}
      </div>
      {children}
    </div>
  );
}
