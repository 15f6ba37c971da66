import type { ReactNode } from 'react';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { Language } from '../../../../../shared/types/settings';
import type { ChatSession } from '../../../hooks/chat/useChatSession';
import { askText } from '../../ui/ask';
import { ConversationContextMenu } from './ConversationContextMenu';
import { exportConversation } from './export-conversation';
import { quietly } from './quietly';
import { SubagentSidebar } from './subagent/SubagentSidebar';

/** The conversation whose menu is open, and where in the window. */
export interface OpenContextMenu {
  x: number;
  y: number;
  conversation: ConversationSummary;
}

interface ChatPanelOverlaysProps {
  session: ChatSession;
  contextMenu: OpenContextMenu | null;
  language: Language;
  /** Pending confirmations, shown in the sheet of a sub-agent while that covers the chat. */
  confirmations: ReactNode;
  onCloseContextMenu: () => void;
  /** Called when somebody types without a focused field. */
  onFocusComposer: () => void;
}

/** Overlays of the chat: the context menu and the sub-agent sidebar. */
export function ChatPanelOverlays({
  session,
  contextMenu,
  language,
  confirmations,
  onCloseContextMenu,
  onFocusComposer,
}: ChatPanelOverlaysProps) {
  const rename = async (id: string) => {
    const title = await askText({ title: 'Rename conversation:', value: contextMenu?.conversation.title });
    if (title?.trim()) await session.renameConversation(id, title.trim());
  };
  const addTags = async (id: string, tags: string[]) => {
    for (const tag of tags) await window.api.conversationAddTag(id, tag);
    await session.loadConversations();
  };
  const removeTag = async (id: string, tag: string) => {
    await window.api.conversationRemoveTag(id, tag);
    await session.loadConversations();
  };
  return (
    <>
      {contextMenu && (
        <ConversationContextMenu
          {...contextMenu}
          folders={session.folders}
          language={language}
          onPin={quietly(session.pinConversation)}
          onUnpin={quietly(session.unpinConversation)}
          onMoveToFolder={quietly(session.moveToFolder)}
          onAddTag={quietly(addTags)}
          onRemoveTag={quietly(removeTag)}
          onRename={quietly(rename)}
          onExport={quietly(exportConversation)}
          onArchive={quietly((id) => session.batchArchive([id]))}
          onDelete={quietly(session.deleteConversation)}
          onClose={onCloseContextMenu}
        />
      )}
      <SubagentSidebar confirmations={confirmations} onFocusComposer={onFocusComposer} />
    </>
  );
}
