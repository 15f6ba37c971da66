import type { ReactNode } from 'react';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { ChatSession } from '../../../hooks/chat/useChatSession';
import { ConversationContextMenu } from './ConversationContextMenu';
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
  confirmations,
  onCloseContextMenu,
  onFocusComposer,
}: ChatPanelOverlaysProps) {
  const isAnswering = session.status === 'submitted' || session.status === 'streaming';
  return (
    <>
      {contextMenu && (
        <ConversationContextMenu {...contextMenu} folders={session.folders} onClose={onCloseContextMenu} />
      )}
      <SubagentSidebar
        confirmations={confirmations}
        onFocusComposer={onFocusComposer}
        onStop={isAnswering ? session.stopGeneration : undefined}
      />
    </>
  );
}
