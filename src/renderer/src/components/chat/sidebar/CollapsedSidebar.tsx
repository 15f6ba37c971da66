/*
 * Renders the narrow column that stands in for the folded sidebar, with buttons to unfold it and
 * to start a conversation, and an edge handle that unfolds it too.
 */
import { PanelLeftOpen, Plus } from 'lucide-react';

import { IconButton } from '../../ui/Button';
import { EdgeHandle } from './EdgeHandle';
import type { SidebarText } from './sidebar-texts';

interface CollapsedSidebarProps {
  text: SidebarText;
  onNew: () => void;
  onToggleCollapse: () => void;
}

/**
 * The arrow functions around the callbacks keep the click event from reaching them as an argument.
 */
export function CollapsedSidebar({ text, onNew, onToggleCollapse }: CollapsedSidebarProps) {
  return (
    <div className="list-column items-center">
      <div className="drag-region h-9 w-full shrink-0" />
      <IconButton label={text.expandTooltip} tipSide="right" onClick={() => onToggleCollapse()}>
        <PanelLeftOpen />
      </IconButton>
      <IconButton label={text.newTooltip} tipSide="right" onClick={() => onNew()}>
        <Plus />
      </IconButton>
      <EdgeHandle label={text.expandTooltip} onClick={() => onToggleCollapse()} />
    </div>
  );
}
