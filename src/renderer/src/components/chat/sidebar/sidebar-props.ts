import type { MouseEvent } from 'react';

import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import type { ScheduleJob } from '../../../../../shared/types/schedule';
import type { Language, ModelConfig, ProviderConfig } from '../../../../../shared/types/settings';

/** Actions of the conversation list. The sidebar reports to the person when one of them fails. */
export interface ConversationActions {
  onNew: () => void;
  onNewInFolder: (folderId: string) => void;
  onSelect: (id: string) => void;
  onDelete: (id: string) => Promise<void>;
  onRename: (id: string, title: string) => Promise<void>;
  onPin: (id: string) => Promise<void>;
  onUnpin: (id: string) => Promise<void>;
  onUnarchive: (id: string) => Promise<void>;
  onMoveToFolder: (id: string, folderId: string) => Promise<void>;
  onReorderPinned: (orderedIds: string[]) => Promise<void>;
  onCreateFolder: (name: string) => Promise<void>;
  onRenameFolder: (folderId: string, name: string) => Promise<void>;
  onDeleteFolder: (folderId: string) => Promise<void>;
  /** Also fired by the keyboard; the event then has the position of the row. */
  onContextMenu?: (event: MouseEvent, conversation: ConversationSummary) => void;
}

export interface BatchActions {
  onBatchDelete?: (ids: string[]) => Promise<void>;
  onBatchArchive?: (ids: string[]) => Promise<void>;
  /** Null takes the conversations out of their folders. */
  onBatchMoveToFolder?: (ids: string[], folderId: string | null) => Promise<void>;
  onBatchAddTags?: (ids: string[], tags: string[]) => Promise<void>;
}

export interface ConversationSidebarProps extends ConversationActions, BatchActions {
  /** The newest first. */
  conversations: ConversationSummary[];
  folders: ConversationFolder[];
  jobs: ScheduleJob[];
  models: ModelConfig[];
  providers: ProviderConfig[];
  /** The conversation on screen. */
  activeId: string | null;
  isCollapsed: boolean;
  onToggleCollapse: () => void;
  language: Language;
  /** How many lines of its last message a conversation shows: 0, 1 or 2. */
  conversationPreviewLines: number;
}
