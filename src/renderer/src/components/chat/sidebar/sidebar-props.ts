import type { MouseEvent } from 'react';

import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import type { ScheduleJob } from '../../../../../shared/types/schedule';
import type { ModelConfig, ProviderConfig } from '../../../../../shared/types/settings';

/** What the screen around the sidebar does; everything else the rows do themselves. */
export interface ConversationActions {
  onNew: () => void;
  onNewInFolder: (folderId: string) => void;
  onSelect: (id: string) => void;
  /** Also fired by the keyboard; the event then has the position of the row. */
  onContextMenu?: (event: MouseEvent, conversation: ConversationSummary) => void;
}

export interface ConversationSidebarProps extends ConversationActions {
  /** The newest first. */
  conversations: ConversationSummary[];
  /** The conversations are not read yet. */
  isLoading?: boolean;
  folders: ConversationFolder[];
  /** Null until they are read. */
  jobs: ScheduleJob[] | null;
  models: ModelConfig[];
  providers: ProviderConfig[];
  /** The conversation on screen. */
  activeId: string | null;
  isCollapsed: boolean;
  onToggleCollapse: () => void;
  /** How many lines of its last message a conversation shows: 0, 1 or 2. */
  conversationPreviewLines: number;
}
