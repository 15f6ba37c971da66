import type { ComponentProps } from 'react';

import { classNames } from '../../lib/class-names';
import { useRowLabel } from './Section';

/** The common look of single-line inputs and drop-downs, for a native element that needs it. */
export const INPUT_CLS = 'ui-input';

export function Input({ className, ...rest }: ComponentProps<'input'>) {
  return <input className={classNames(INPUT_CLS, className)} {...useRowLabel(rest)} {...rest} />;
}

export function Textarea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea className={classNames(INPUT_CLS, className)} {...useRowLabel(rest)} {...rest} />;
}

/** The browser's own drop-down: it holds `option` elements and reports through `onChange`. */
export function Select({ className, ...rest }: ComponentProps<'select'>) {
  return <select className={classNames(INPUT_CLS, className)} {...useRowLabel(rest)} {...rest} />;
}
