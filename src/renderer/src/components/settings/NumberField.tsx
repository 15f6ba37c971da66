import { type ComponentProps, useState } from 'react';

import { Input } from '../ui/Input';

interface NumberFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  /** Undefined shows an empty field. */
  value: number | undefined;
  onChange: (value: number) => void;
}

/**
 * A number that is saved with every key. While the person types, the field shows what was typed and stays usable:
 * emptying it to enter another number means 0 for a moment.
 */
export function NumberField({ value, onChange, disabled, ...rest }: NumberFieldProps) {
  const [typed, setTyped] = useState<string>();
  return (
    <Input
      type="number"
      min={0}
      disabled={disabled && typed === undefined}
      value={typed ?? value ?? ''}
      onChange={({ target }) => {
        setTyped(target.value);
        onChange(Math.max(0, Number(target.value) || 0));
      }}
      onBlur={() => setTyped(undefined)}
      {...rest}
    />
  );
}
