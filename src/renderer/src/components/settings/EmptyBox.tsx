/*
 * Frames whatever the caller passes as centred, muted text; the border is solid unless dashed is
 * set.
 */
import type { ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

/** A placeholder for an empty list. */
export function EmptyBox({ dashed, children }: { dashed?: boolean; children: ReactNode }) {
  return (
    <div
      className={classNames(
        'rounded-lg border px-4 py-6 text-center text-sm text-balance text-muted-foreground',
        dashed && 'border-dashed',
      )}
    >
      {children}
    </div>
  );
}
