import { ChevronRight } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';

import { SidebarRow } from './SidebarRow';

interface GroupHeaderProps extends Omit<ComponentProps<typeof SidebarRow>, 'isExpanded'> {
  isOpen: boolean;
  icon?: ReactNode;
  /** Input that replaces the name while that is being edited. */
  nameField?: ReactNode;
}

/** Header that expands and collapses a group of conversations. Its children are placed at its end. */
export function GroupHeader({ isOpen, icon, label, nameField, children, ...row }: GroupHeaderProps) {
  return (
    <SidebarRow label={label} isExpanded={isOpen} {...row}>
      <div className="list-group">
        <ChevronRight className="list-chevron" aria-hidden />
        {icon}
        {nameField ?? (
          <span className="min-w-0 flex-1 truncate" data-tip={label}>
            {label}
          </span>
        )}
        {children}
      </div>
    </SidebarRow>
  );
}

export function Count({ children }: { children: number }) {
  return <span className="font-mono text-2xs text-faint tabular-nums">{children}</span>;
}
