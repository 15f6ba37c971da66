/*
 * Wraps the shared Input with a button that switches between masked and readable text. The choice
 * is local state, so a newly mounted field starts masked.
 */
import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, useState } from 'react';

import { IconButton } from '../ui/Button';
import { Input } from '../ui/Input';

/**
 * The other props go to Input after the defaults, so a className or type from the caller replaces
 * the one set here.
 */
interface SecretInputProps extends ComponentProps<typeof Input> {
  showLabel: string;
  hideLabel: string;
}

/** Masked until its eye is clicked. */
export function SecretInput({ showLabel, hideLabel, ...rest }: SecretInputProps) {
  const [isShown, setIsShown] = useState(false);
  return (
    <div className="relative">
      <Input
        type={isShown ? 'text' : 'password'}
        autoComplete="off"
        spellCheck={false}
        className="w-full pr-9 font-mono"
        {...rest}
      />
      <IconButton
        label={isShown ? hideLabel : showLabel}
        className="absolute inset-y-0 right-0.5 my-auto size-7 text-muted-foreground"
        onClick={() => setIsShown(!isShown)}
      >
        {isShown ? <EyeOff /> : <Eye />}
      </IconButton>
    </div>
  );
}
