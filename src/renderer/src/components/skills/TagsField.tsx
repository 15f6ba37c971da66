/*
 * Shows tags as removable chips, followed by an input for the next one. Both the list and the
 * typed text belong to the parent; this code only reports new values. Enter and leaving the input
 * add the typed tag.
 */
import { X } from 'lucide-react';
import type { KeyboardEvent } from 'react';

import { bareTag } from '../../../../shared/tags';
import { isComposing } from '../../lib/composing';
import { Input } from '../ui/Input';

interface TagsFieldProps {
  label: string;
  placeholder: string;
  tags: string[];
  /** What was typed and is no tag yet, because Enter is missing. */
  typed: string;
  onType: (typed: string) => void;
  /**
   * Gets the complete new list, never a single tag.
   */
  onChange: (tags: string[]) => void;
  disabled: boolean;
}

export function TagsField({ label, placeholder, tags, typed, onType, onChange, disabled }: TagsFieldProps) {
  // An empty or already present tag changes nothing and leaves the typed text in place. Otherwise
  // the list is reported first and the input is then emptied, so ['tea'] with 'soup' becomes
  // ['tea', 'soup'].
  const add = () => {
    const tag = bareTag(typed);
    if (!tag || tags.includes(tag)) return;
    onChange([...tags, tag]);
    onType('');
  };
  const takeKey = (event: KeyboardEvent) => {
    // During composition, as with Chinese input, Enter confirms the characters and must not add a
    // half-written tag.
    if (event.key !== 'Enter' || isComposing(event)) return;
    event.preventDefault();
    add();
  };
  // Removing goes by text and not by place, so equal tags would disappear together.
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      {tags.map((tag, place) => (
        <span
          key={place}
          className="inline-flex h-6 max-w-full items-center gap-1 rounded-sm bg-secondary px-2 text-xs"
        >
          <span className="truncate">{tag}</span>
          {!disabled && (
            <button
              type="button"
              aria-label={`x ${tag}`}
              onClick={() => onChange(tags.filter((other) => other !== tag))}
              className="-mr-2 grid size-6 place-items-center rounded-sm text-muted-foreground hover:text-foreground"
            >
              <X className="size-3" aria-hidden />
            </button>
          )}
        </span>
      ))}
      {!disabled && (
        <Input
          aria-label={label}
          placeholder={placeholder}
          value={typed}
          onChange={(event) => onType(event.target.value)}
          onKeyDown={takeKey}
          onBlur={add}
          className="w-40 flex-1"
        />
      )}
    </div>
  );
}
