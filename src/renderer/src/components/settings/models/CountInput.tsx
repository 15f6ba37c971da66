import type { ComponentProps } from 'react';

import { Input } from '../../ui/Input';

/** Stands for text that is no number. The browser keeps such text to itself: the field reads as empty. */
const UNREADABLE = '?';

interface CountInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
}

/** A number field that tells an emptied field from one with a slip of the keyboard in it. */
export function CountInput({ value, onChange, ...rest }: CountInputProps) {
  return (
    <Input
      type="number"
      min={0}
      value={value === UNREADABLE ? '' : value}
      // Not `onChange`: React leaves that out when one unreadable text follows another.
      onInput={({ currentTarget }) =>
        onChange(currentTarget.validity.badInput ? UNREADABLE : currentTarget.value)
      }
      {...rest}
    />
  );
}
