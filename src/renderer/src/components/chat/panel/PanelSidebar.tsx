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
  const { switchConversation } = session;
  const select = useCallback(
    (id: string) => {
      quietly(switchConversation)(id);
      onFocusComposer();
    },
    [switchConversation, onFocusComposer],
  );
  return (
    <ConversationSidebar
      conversations={session.conversations}
      isLoading={!session.isListLoaded}
      folders={session.folders}
      activeId={session.conversationId}
      onNew={onNew}
      onNewInFolder={onNew}
      onSelect={select}
      {...rest}
    />
  );
}
