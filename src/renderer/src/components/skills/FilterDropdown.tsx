/*
 * Shows a menu of tickable options behind a button that sums up the choice. The selection belongs
 * to the parent: a tick calls `onChange` with a new list, and the menu changes once that list
 * comes back as `selected`.
 */
import { ChevronDown } from 'lucide-react';

import { Button } from '../ui/Button';
import { DropdownMenu, MenuCheckItem } from '../ui/Menu';

export interface FilterOption {
  value: string;
  label: string;
}

interface FilterDropdownProps {
  label: string;
  options: FilterOption[];
  selected: string[];
  onChange: (selected: string[]) => void;
  /** Shown while nothing is chosen. */
  allLabel: string;
}

/** A filter with several choices. It stays open while the person ticks them. */
export function FilterDropdown({ label, options, selected, onChange, allLabel }: FilterDropdownProps) {
  // Adds or removes one value without changing the parent's array. New values go to the end: from
  // ['a', 'b'], toggling 'a' twice gives ['b'] and then ['b', 'a'].
  const toggle = (value: string) =>
    onChange(selected.includes(value) ? selected.filter((other) => other !== value) : [...selected, value]);
  return (
    <DropdownMenu
      trigger={
        <Button variant="outline" className={selected.length > 0 ? 'border-primary text-primary' : ''}>
          {label}: {selected.length || allLabel}
          <ChevronDown className="size-3.5 opacity-60" aria-hidden />
        </Button>
      }
    >
      {options.map((option) => (
        <MenuCheckItem
          key={option.value}
          checked={selected.includes(option.value)}
          onSelect={(event) => {
            // Keeps the menu from closing on a selection, so several options can be ticked in a
            // row.
            event.preventDefault();
            toggle(option.value);
          }}
        >
          {option.label}
        </MenuCheckItem>
      ))}
    </DropdownMenu>
  );
}
