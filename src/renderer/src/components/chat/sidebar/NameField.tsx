import { useRef } from 'react';

import { isComposing } from '../../../lib/composing';

interface NameFieldProps {
  value?: string;
  label: string;
  placeholder?: string;
  /** Enter does nothing before there is a name. */
  isNew?: boolean;
  /** Called with the trimmed name, or with null after Escape. */
  onEnd: (name: string | null) => void;
}

const selectAll = (field: HTMLInputElement | null) => field?.select();

/** Inline editing of a name. Enter and blur save it, Escape cancels. */
export function NameField({ value, label, placeholder, isNew = false, onEnd }: NameFieldProps) {
  const hasEnded = useRef(false);
  const end = (name: string | null) => {
    if (hasEnded.current) return; // some browsers fire blur when a focused field is removed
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
        event.preventDefault(); // the row gets the focus back at once, and the same key press would click it
        const name = event.currentTarget.value.trim();
        if (event.key === 'Escape') end(null);
        else if (name || !isNew) end(name);
      }}
      onBlur={(event) => end(event.target.value.trim())}
    />
  );
}
