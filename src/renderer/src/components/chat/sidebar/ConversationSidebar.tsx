import { PanelLeftClose, PanelLeftOpen, Plus } from 'lucide-react';
import { memo } from 'react';

import { classNames } from '../../../lib/class-names';
import { IconButton } from '../../ui/Button';
import type { ConversationSidebarProps } from './sidebar-props';
import { TEXT } from './sidebar-texts';

/** The column of conversations at the left of the chat. */
export const ConversationSidebar = memo(function ConversationSidebar({
  conversations,
  activeId,
  isCollapsed,
  onToggleCollapse,
  onNew,
  onSelect,
  language,
}: ConversationSidebarProps) {
  const text = TEXT[language];
  return (
    <div className="flex h-full flex-col">
      <div className="drag-region h-9 shrink-0" />
      <div className="flex flex-wrap justify-end gap-1 px-2">
        <IconButton label={text.newTooltip} onClick={() => onNew()}>
          <Plus />
        </IconButton>
        <IconButton
          label={isCollapsed ? text.expandTooltip : text.collapseTooltip}
          onClick={() => onToggleCollapse()}
        >
          {isCollapsed ? <PanelLeftOpen /> : <PanelLeftClose />}
        </IconButton>
      </div>
      {!isCollapsed && (
        <div className="min-h-0 flex-1 overflow-y-auto p-2">
          {conversations.map(({ id, title }) => (
            <button
              key={id}
              type="button"
              className={classNames(
                'block h-8 w-full truncate rounded-md px-2 text-left text-sm hover:bg-accent',
                id === activeId && 'bg-primary/10 text-primary',
              )}
              onClick={() => void onSelect(id)}
            >
              {title}
            </button>
          ))}
        </div>
      )}
    </div>
  );
});
