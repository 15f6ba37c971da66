import type { ComponentProps, KeyboardEvent } from 'react';

import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';
import { useText } from '../../lib/language';
import { useRowLabel } from './Section';

/** The common look of single-line inputs and drop-downs, for a native element that needs it. */
export const INPUT_CLS = 'ui-input';

/** For a field that is stored by its own "Save". */
interface StoredProps {
  /** What is stored: the field says so when it holds something else. Left out for a new record. */
  stored?: string;
}

export const NOT_SAVED = { en: 'Not saved yet', zh: '尚未保存' };

/** The properties of a field's element, without those that only its component knows. */
function useField<Props extends StoredProps & { value?: unknown; className?: string }>(given: Props) {
  const { stored, className, ...rest } = given;
  const isUnsaved = stored !== undefined && rest.value !== stored;
  const description = useText(NOT_SAVED);
  return {
    className: classNames(INPUT_CLS, isUnsaved && 'border-warning', className),
    'aria-description': isUnsaved ? description : undefined,
    'data-tip': isUnsaved ? description : undefined,
    ...useRowLabel(rest),
    ...rest,
  };
}

export function Input(props: ComponentProps<'input'> & StoredProps) {
  return <input {...useField(props)} />;
}

interface TextareaProps extends ComponentProps<'textarea'>, StoredProps {
  /** What Control+Enter does. Left out, it presses the submit button of the form around the field. */
  onFinish?: (field: HTMLTextAreaElement) => void;
}

export function Textarea({ onFinish, ...rest }: TextareaProps) {
  const takeKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || isComposing(event)) return;
    event.preventDefault();
    if (onFinish) onFinish(event.currentTarget);
    else event.currentTarget.form?.querySelector<HTMLElement>('[type=submit]')?.click();
  };
  return <textarea onKeyDown={takeKey} {...useField(rest)} />;
}

/** The browser's own drop-down: it holds `option` elements and reports through `onChange`. */
export function Select(props: ComponentProps<'select'> & StoredProps) {
  return <select {...useField(props)} />;
}
