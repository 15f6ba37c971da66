import type { ReactNode } from 'react';

import { classNames } from '../../../lib/class-names';

/** Text that fades out in place, so that nothing wraps while the rail changes its width. */
export function FadingText({
  shown,
  className,
  children,
}: {
  shown: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <span
      aria-hidden={!shown}
      className={classNames(
        'min-w-0 truncate whitespace-nowrap transition-opacity duration-base',
        !shown && 'opacity-0',
        className,
      )}
    >
      {children}
    </span>
  );
}
