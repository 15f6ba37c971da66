import type { ComponentProps, ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type' | 'onChange'> {
  onCheckedChange: (checked: boolean) => void;
  /** The mixed state: some of several items are checked. */
  indeterminate?: boolean;
  /** The text beside the box; without one, give an `aria-label`. */
  children?: ReactNode;
}

export function Checkbox({
  onCheckedChange,
  indeterminate = false,
  children,
  className,
  ...rest
}: CheckboxProps) {
  const box = (
    <input
      type="checkbox"
      className={classNames('ui-checkbox', !children && className)}
      // `indeterminate` is a property of the element; there is no attribute for it.
      ref={(element) => {
        if (element) element.indeterminate = indeterminate;
      }}
      onChange={(event) => onCheckedChange(event.target.checked)}
      {...rest}
    />
  );
  if (!children) return box;
  return (
    <label className={classNames('flex items-start gap-2 text-sm', className)}>
      <span className="flex h-5 items-center">{box}</span>
      <span className="min-w-0">{children}</span>
    </label>
  );
}
