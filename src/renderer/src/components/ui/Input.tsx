import type { ComponentProps, KeyboardEvent } from 'react';

import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';
import { useRowLabel } from './Section';

/** The common look of single-line inputs and drop-downs, for a native element that needs it. */
export const INPUT_CLS = 'ui-input';

export function Input({ className, ...rest }: ComponentProps<'input'>) {
  return <input className={classNames(INPUT_CLS, className)} {...useRowLabel(rest)} {...rest} />;
}

interface TextareaProps extends ComponentProps<'textarea'> {
  /** What Control+Enter does. Left out, it presses the submit button of the form around the field. */
  onFinish?: (field: HTMLTextAreaElement) => void;
}

export function Textarea({ className, onFinish, ...rest }: TextareaProps) {
  const takeKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || isComposing(event)) return;
    event.preventDefault();
    if (onFinish) onFinish(event.currentTarget);
    else event.currentTarget.form?.querySelector<HTMLElement>('[type=submit]')?.click();
  };
  return (
    <textarea
      className={classNames(INPUT_CLS, className)}
      onKeyDown={takeKey}
      {...useRowLabel(rest)}
      {...rest}
    />
  );
}

/** The browser's own drop-down: it holds `option` elements and reports through `onChange`. */
export function Select({ className, ...rest }: ComponentProps<'select'>) {
  return <select className={classNames(INPUT_CLS, className)} {...useRowLabel(rest)} {...rest} />;
}
