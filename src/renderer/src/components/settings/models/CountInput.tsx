import type { ComponentProps } from 'react';

import { Input } from '../../ui/Input';

/** Stands for invalid text, which a number field reports as an empty value. */
const UNREADABLE = '?';

interface CountInputProps extends Omit<ComponentProps<typeof Input>, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
}

/** A number field that distinguishes empty from invalid input. */
export function CountInput({ value, onChange, ...rest }: CountInputProps) {
  return (
    <Input
      type="number"
      min={0}
      value={value === UNREADABLE ? '' : value}
      // Not `onChange`: React skips it when one invalid text replaces another, since the reported value stays empty.
      onInput={({ currentTarget }) =>
        onChange(currentTarget.validity.badInput ? UNREADABLE : currentTarget.value)
      }
      {...rest}
    />
  );
}
