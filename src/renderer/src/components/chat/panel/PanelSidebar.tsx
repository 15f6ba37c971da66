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
  /** Gives the keys to the composer: whoever opens a conversation may want to write in it. */
  onWrite: () => void;
}

/** The conversation list, at work on the conversations of the chat screen. What it gets stays the same while it is resized. */
export function PanelSidebar({ session, onNew, onWrite, ...rest }: PanelSidebarProps) {
  const { switchConversation, loadConversations } = session;
  const select = useCallback(
    (id: string) => {
      quietly(switchConversation)(id);
      onWrite();
    },
    [switchConversation, onWrite],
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
