import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';

import type { QueueUpdatePayload } from '../../../../shared/types/stream-events';
import type { AIService } from '../../services/AIService';
import { createChatOperations, type ModelTracking } from './chat-operations';
import { readLastActiveConversationId } from './last-active-conversation';
import { useIsBeginning, useShownConversation, useShownId } from './open-conversations';
import { followSessionEvents } from './session-events';
import { leaveConversation } from './switch-conversation';
import { loadConversations, loadFolders, runAutoArchive, useConversationList } from './useConversationList';
import { followFileMoves } from './useDeliverables';
import { closeAllFilePreview, useFilePreviewState } from './useFilePreviewState';
import { closeSubagent, useSubagentStream } from './useSubagentStream';

export type ChatSession = ReturnType<typeof useChatSession>;

/**
 * What the chat screen knows and can do, except what grows while an answer streams: components take that from
 * `useMessages` and `useSubagentStream`, so that nothing around them is drawn anew. For the one component that holds the
 * screen; the chat is open for as long as that is.
 */
export function useChatSession(aiService: AIService, modelTracking: ModelTracking) {
  const [activeSkillId, setActiveSkillId] = useState<string | null>(null);
  const [currentSteer, setCurrentSteer] = useState<QueueUpdatePayload | null>(null);
  const [isOpening, setIsOpening] = useState(() => readLastActiveConversationId() !== null);

  const [{ setModelTracking, openLastConversation, ...operations }] = useState(() =>
    createChatOperations(aiService, setActiveSkillId),
  );
  useEffect(() => setModelTracking(modelTracking));

  useEffect(() => {
    const stopFollowing = [followSessionEvents(setCurrentSteer), followFileMoves()];
    void openLastConversation().finally(() => setIsOpening(false));
    void loadConversations();
    void loadFolders();
    runAutoArchive().catch(() => {}); // the next start tries again
    return () => {
      for (const stop of stopFollowing) stop();
      leaveConversation();
      closeSubagent();
      closeAllFilePreview();
    };
  }, [openLastConversation]);

  const shown = useShownConversation(
    useShallow(({ title, messages, pendingRuns, ...conversation }) => ({
      conversationTitle: title,
      isEmpty: messages.length === 0,
      /** Also while a stopped answer is still coming to its end. */
      hasPendingRun: pendingRuns.length > 0,
      ...conversation,
    })),
  );
  const { conversations, folders } = useConversationList();
  return {
    ...operations,
    ...shown,
    ...useFilePreviewState(),
    conversationId: useShownId(),
    isBeginning: useIsBeginning(),
    conversations,
    folders,
    activeSubagentId: useSubagentStream((state) => state.activeSubagentId),
    activeSkillId,
    currentSteer,
    /** The last conversation is still on its way: what is empty now will not stay so. */
    isRestoring: isOpening && shown.isEmpty,
  };
}
