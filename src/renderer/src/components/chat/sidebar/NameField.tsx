import { useRef } from 'react';

import { isComposing } from '../../../lib/composing';

interface NameFieldProps {
  value?: string;
  label: string;
  placeholder?: string;
  /** Enter does nothing before there is a name. */
  isNew?: boolean;
  /** Hears the trimmed name, or null when it was given up. */
  onEnd: (name: string | null) => void;
}

const selectAll = (field: HTMLInputElement | null) => field?.select();

/** A name that is edited in its place. Enter and leaving the field take it over, Escape gives it up. */
export function NameField({ value, label, placeholder, isNew = false, onEnd }: NameFieldProps) {
  const hasEnded = useRef(false);
  const end = (name: string | null) => {
    if (hasEnded.current) return; // some browsers report that a field was left when it goes
    hasEnded.current = true;
    onEnd(name);
  };
  return (
    <input
      autoFocus
      ref={selectAll}
      aria-label={label}
      defaultValue={value}
      placeholder={placeholder}
      spellCheck={false}
      className="h-6 w-full min-w-0 rounded-xs border border-ring bg-background px-1 text-sm text-foreground outline-none"
      onKeyDown={(event) => {
        if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault(); // the row takes the focus back at once, and would be pressed by the same key
        const name = event.currentTarget.value.trim();
        if (event.key === 'Escape') end(null);
        else if (name || !isNew) end(name);
      }}
      onBlur={(event) => end(event.target.value.trim())}
    />
  );
}
