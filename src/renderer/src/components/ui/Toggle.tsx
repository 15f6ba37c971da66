import type { ComponentProps } from 'react';

import { classNames } from '../../lib/class-names';
import { useRowLabel } from './Section';

interface ToggleProps extends Omit<ComponentProps<'button'>, 'onClick' | 'disabled'> {
  on: boolean;
  onClick: () => void;
}

/** An on/off switch. Its name comes from the `FormRow` around it, or from `aria-label`. */
export function Toggle({ on, onClick, className, ...rest }: ToggleProps) {
  return <ToggleRow on={on} onClick={onClick} className={className} {...rest} />;
}

/** The switch with a disabled form. */
export function ToggleRow({
  on,
  onClick,
  disabled = false,
  className,
  ...rest
}: ToggleProps & { disabled?: boolean }) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={on}
      disabled={disabled}
      onClick={onClick}
      className={classNames('ui-toggle', className)}
      {...useRowLabel(rest)}
      {...rest}
    />
  );
}
