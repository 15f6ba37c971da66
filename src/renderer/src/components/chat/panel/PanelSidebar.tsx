import { useCallback } from 'react';

import type { ChatSession } from '../../../hooks/chat/useChatSession';
import { ConversationSidebar } from '../sidebar/ConversationSidebar';
import type { ConversationSidebarProps } from '../sidebar/sidebar-props';
import { quietly } from './quietly';

interface PanelSidebarProps extends Pick<
  ConversationSidebarProps,
  | 'jobs'
  | 'models'
  | 'providers'
  | 'language'
  | 'conversationPreviewLines'
  | 'isCollapsed'
  | 'onToggleCollapse'
  | 'onContextMenu'
> {
  session: ChatSession;
  onNew: (folderId?: string) => void;
  /** Focuses the composer, because whoever opens a conversation usually wants to write. */
  onFocusComposer: () => void;
}

/**
 * The conversation list, connected to the chat session. Its props stay stable, so that resizing does not re-render
 * it.
 */
export function PanelSidebar({ session, onNew, onFocusComposer, ...rest }: PanelSidebarProps) {
  const { switchConversation, loadConversations } = session;
  const select = useCallback(
    (id: string) => {
      quietly(switchConversation)(id);
      onFocusComposer();
    },
    [switchConversation, onFocusComposer],
  );
  const unarchive = useCallback(
    async (id: string) => {
      await window.api.conversationUnarchive(id);
      await loadConversations();
    },
    [loadConversations],
  );
  return (
    <ConversationSidebar
      conversations={session.conversations}
      folders={session.folders}
      activeId={session.conversationId}
      onNew={onNew}
      onNewInFolder={onNew}
      onSelect={select}
      onDelete={session.deleteConversation}
      onRename={session.renameConversation}
      onPin={session.pinConversation}
      onUnpin={session.unpinConversation}
      onUnarchive={unarchive}
      onMoveToFolder={session.moveToFolder}
      onReorderPinned={session.reorderPinnedConversations}
      onCreateFolder={session.createFolder}
      onRenameFolder={session.renameFolder}
      onDeleteFolder={session.deleteFolder}
      onBatchDelete={session.batchDelete}
      onBatchArchive={session.batchArchive}
      onBatchMoveToFolder={session.batchMoveToFolder}
      onBatchAddTags={session.batchAddTags}
      {...rest}
    />
  );
}
