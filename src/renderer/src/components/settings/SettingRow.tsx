/*
 * Lays out a label, an optional hint and the controls in one framed row that wraps when space is
 * short. Ids made from useId name the group for screen readers, and the same names go down through
 * RowLabelContext to the controls that read it.
 */
import { type ReactNode, useId } from 'react';

import { RowLabelContext } from '../ui/Section';

interface SettingRowProps {
  label: string;
  hint?: string;
  /** The controls at the right end. */
  children: ReactNode;
}

/** A framed setting whose control stands beside its label. */
export function SettingRow({ label, hint, children }: SettingRowProps) {
  const id = useId();
  // The description is set only with a hint, under the same condition that renders the element it
  // points to.
  const names = { 'aria-labelledby': `${id}label`, 'aria-describedby': hint && `${id}hint` };
  return (
    <div
      role="group"
      {...names}
      className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2 rounded-md border bg-popover px-3.5 py-3"
    >
      <div className="min-w-0 flex-[1_1_16rem]">
        <div id={`${id}label`} className="text-sm font-medium">
          {label}
        </div>
        {hint && (
          <p id={`${id}hint`} className="mt-0.5 text-xs text-muted-foreground">
            {hint}
          </p>
        )}
      </div>
      <div className="flex items-center gap-2">
        <RowLabelContext value={names}>{children}</RowLabelContext>
      </div>
    </div>
  );
}
