import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

interface EmptyStateProps {
  icon?: ReactNode;
  title: string;
  description?: ReactNode;
  /** A button that helps to fill it. */
  action?: ReactNode;
  className?: string;
}

/** A placeholder for a list that has nothing to show. */
export function EmptyState({ icon, title, description, action, className }: EmptyStateProps) {
  return (
    <div className={classNames('ui-empty', className)}>
      {icon && (
        <span className="mb-3 grid size-11 place-items-center rounded-full bg-muted text-muted-foreground [&>svg]:size-5">
          {icon}
        </span>
      )}
      <p className="text-base font-medium">{title}</p>
      {description && <p className="max-w-sm text-sm text-balance text-muted-foreground">{description}</p>}
      {action && <div className="mt-4">{action}</div>}
    </div>
  );
}

/** A loading spinner. It needs a `label` unless the text beside it says what is going on. */
export function Spinner({ label, className }: { label?: string; className?: string }) {
  return (
    <LoaderCircle
      role={label && 'status'}
      aria-label={label}
      aria-hidden={!label}
      className={classNames('ui-spinner', className)}
    />
  );
}
