/*
 * Renders a simple list of conversations with a button for a new one. It holds no state: the
 * parent passes in the list and the active id, and clicks go back to it through callbacks.
 */
import { Plus } from 'lucide-react';
import type { MouseEvent } from 'react';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { ScheduleJob } from '../../../../../shared/types/schedule';
import { IconButton } from '../../ui/Button';

interface ConversationSidebarProps {
  /**
   * Shown in the order given; archived ones are left out here, so the caller need not filter them.
   */
  conversations: ConversationSummary[];
  jobs: ScheduleJob[];
  conversationPreviewLines: number;
  /**
   * With null no row is marked, since every id is a string.
   */
  activeId: string | null;
  onNew: () => void;
  onSelect: (id: string) => void;
  /**
   * Gets the untouched event along with the row's conversation. The list does not cancel the
   * browser's own menu, so the handler has to call `preventDefault`.
   */
  onContextMenu: (event: MouseEvent, conversation: ConversationSummary) => void;
}

/** Until the real list is there. */
export const ConversationSidebar = ({
  conversations,
  activeId,
  onNew,
  onSelect,
  onContextMenu,
}: ConversationSidebarProps) => (
  <nav className="flex h-full flex-col">
    <div className="flex h-9 shrink-0 items-center justify-end px-2 drag-region">
      <IconButton label="New conversation" className="size-7" onClick={onNew}>
        <Plus />
      </IconButton>
    </div>
    <ul className="min-h-0 flex-1 overflow-y-auto px-2">
      {conversations
        .filter(({ isArchived }) => !isArchived)
        .map((conversation) => (
          <li key={conversation.id}>
            <button
              type="button"
              aria-current={conversation.id === activeId}
              className="w-full truncate rounded-sm px-2 py-1.5 text-left text-sm hover:bg-accent aria-[current=true]:bg-secondary"
              onClick={() => onSelect(conversation.id)}
              onContextMenu={(event) => onContextMenu(event, conversation)}
            >
              {conversation.title}
            </button>
          </li>
        ))}
    </ul>
  </nav>
);
