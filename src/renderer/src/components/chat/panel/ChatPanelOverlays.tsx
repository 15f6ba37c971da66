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
  /** What the agent asks for while the sheet of a sub-agent lies over the chat. */
  confirmations: ReactNode;
  onCloseContextMenu: () => void;
  /** Somebody types without a field to type in. */
  onWrite: () => void;
}

/** What floats above the chat. */
export function ChatPanelOverlays({
  session,
  contextMenu,
  language,
  confirmations,
  onCloseContextMenu,
  onWrite,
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
      <SubagentSidebar confirmations={confirmations} onWrite={onWrite} />
    </>
  );
}
