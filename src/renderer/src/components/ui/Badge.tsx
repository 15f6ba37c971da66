import type { ComponentProps } from 'react';

import { classNames } from '../../lib/class-names';

const TONES = {
  neutral: 'bg-muted text-muted-foreground',
  primary: 'bg-primary/10 text-primary',
  success: 'bg-success/10 text-success',
  warning: 'bg-warning/10 text-warning',
  destructive: 'bg-destructive/10 text-destructive',
  info: 'bg-info/10 text-info',
};

/** A short mark on a thing: its state, its kind, a count. */
export function Badge({
  tone = 'neutral',
  className,
  ...rest
}: ComponentProps<'span'> & { tone?: keyof typeof TONES }) {
  return (
    <span
      className={classNames(
        'inline-flex h-5 shrink-0 items-center gap-1 rounded-xs px-1.5 text-2xs font-medium whitespace-nowrap [&>svg]:size-3',
        TONES[tone],
        className,
      )}
      {...rest}
    />
  );
}

/** One key of a shortcut. */
export function Kbd({ className, ...rest }: ComponentProps<'kbd'>) {
  return (
    <kbd
      className={classNames(
        'inline-flex h-5 min-w-5 items-center justify-center rounded-xs border bg-muted px-1 font-sans text-2xs text-muted-foreground',
        className,
      )}
      {...rest}
    />
  );
}
