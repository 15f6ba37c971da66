import type { ComponentProps } from 'react';

import { classNames } from '../../lib/class-names';

type Tone =
  | 'neutral'
  | 'primary'
  | 'success'
  | 'warning'
  | 'destructive'
  | 'info'
  | 'indigo'
  | 'purple'
  | 'pink'
  | 'cyan';

/** A small label for a state, a kind or a count. */
export function Badge({ tone = 'neutral', className, ...rest }: ComponentProps<'span'> & { tone?: Tone }) {
  return <span className={classNames('ui-badge', className)} data-tone={tone} {...rest} />;
}

/** One key of a shortcut. */
export function Kbd({ className, ...rest }: ComponentProps<'kbd'>) {
  return <kbd className={classNames('ui-kbd', className)} {...rest} />;
}
