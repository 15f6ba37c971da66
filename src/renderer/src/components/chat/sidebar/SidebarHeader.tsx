/*
 * Shows the search field of the sidebar with the buttons for a new conversation and for
 * collapsing. It keeps no state: each input goes up through onSearchQueryChange and comes back as
 * searchQuery.
 */
import { PanelLeftClose, Plus, Search } from 'lucide-react';
import type { Ref } from 'react';

import { IconButton } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { enterFoundRows } from './row-focus';
import type { SidebarText } from './sidebar-texts';

/** Shortcut of the full-text search, which is not this field. */
export const SEARCH_KEYS = navigator.userAgent.includes('Mac') ? '⌘K' : 'Ctrl+K';

interface SidebarHeaderProps {
  text: SidebarText;
  /**
   * Belongs to the parent, whose keyboard shortcut focuses the field through it.
   */
  searchRef: Ref<HTMLInputElement>;
  searchQuery: string;
  onSearchQueryChange: (query: string) => void;
  onNew: () => void;
  onToggleCollapse: () => void;
}

export function SidebarHeader({
  text,
  searchRef,
  searchQuery,
  onSearchQueryChange,
  onNew,
  onToggleCollapse,
}: SidebarHeaderProps) {
  // The buttons call onNew and onToggleCollapse through arrow functions, so the click event does
  // not reach them as an argument.
  return (
    <div className="list-header">
      <div className="list-search">
        <Search aria-hidden />
        <Input
          ref={searchRef}
          type="search"
          aria-label={text.searchPlaceholder}
          value={searchQuery}
          placeholder={text.searchPlaceholder}
          spellCheck={false}
          onChange={(event) => onSearchQueryChange(event.target.value)}
          onKeyDown={enterFoundRows}
        />
        <kbd aria-hidden>{SEARCH_KEYS}</kbd>
      </div>
      <IconButton label={text.newTooltip} className="size-7" onClick={() => onNew()}>
        <Plus />
      </IconButton>
      <IconButton label={text.collapseTooltip} className="size-7" onClick={() => onToggleCollapse()}>
        <PanelLeftClose />
      </IconButton>
    </div>
  );
}
