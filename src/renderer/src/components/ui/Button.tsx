import { LoaderCircle } from 'lucide-react';
import { type ComponentProps, useState } from 'react';

import { classNames } from '../../lib/class-names';

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'default' | 'secondary' | 'outline' | 'ghost' | 'destructive';
  size?: 'sm' | 'md' | 'lg' | 'icon';
  /** Shows a spinner and takes no clicks. */
  busy?: boolean;
}

export function Button({
  variant = 'default',
  size = 'md',
  busy = false,
  type = 'button',
  className,
  disabled = false,
  children,
  onClick,
  onFocus,
  onBlur,
  ...rest
}: ButtonProps) {
  const isOff = disabled || busy;
  const [hasFocus, setHasFocus] = useState(false);
  return (
    <button
      type={type}
      className={classNames('ui-button', className)}
      data-variant={variant}
      data-size={size}
      disabled={isOff && !hasFocus} // a disabled element loses the focus, and the keyboard its place
      aria-disabled={isOff || undefined}
      aria-busy={busy || undefined}
      onClick={isOff ? (event) => event.preventDefault() : onClick}
      onFocus={(event) => {
        setHasFocus(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setHasFocus(false);
        onBlur?.(event);
      }}
      {...rest}
    >
      {busy && <LoaderCircle className="animate-spin" aria-hidden />}
      {busy && size === 'icon' ? null : children}
    </button>
  );
}

export interface IconButtonProps extends Omit<ButtonProps, 'busy' | 'aria-label'> {
  /** What the button does: its name for assistive technology and its tooltip. */
  label: string;
  tipSide?: 'top' | 'bottom' | 'left' | 'right';
}

/** A quiet button that holds one icon. */
export function IconButton({ label, tipSide, variant = 'ghost', size = 'icon', ...rest }: IconButtonProps) {
  return (
    <Button
      variant={variant}
      size={size}
      aria-label={label}
      data-tip={label}
      data-tip-side={tipSide}
      {...rest}
    />
  );
}
