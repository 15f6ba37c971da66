import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';

import type { QueueUpdatePayload } from '../../../../shared/types/stream-events';
import type { AIService } from '../../services/AIService';
import { createChatOperations } from './chat-operations';
import { readLastActiveConversationId } from './last-active-conversation';
import { useIsBeginning, useShownConversation, useShownId } from './open-conversations';
import { followSessionEvents } from './session-events';
import { leaveConversation } from './switch-conversation';
import {
  loadConversations,
  loadFolders,
  reloadOnReturn,
  runAutoArchive,
  useConversationList,
} from './useConversationList';
import { followFiles } from './useDeliverables';
import { closeAllFilePreview, useFilePreviewState } from './useFilePreviewState';
import { useSubagentStream } from './useSubagentStream';

/** Conversations come first: in a large vault, archiving the old ones takes seconds. */
const ARCHIVE_AFTER_MS = 10_000;

export type ChatSession = ReturnType<typeof useChatSession>;

/**
 * The state and the operations of the chat screen, except what changes with every chunk of an answer: components read
 * that from `useMessages` and `useSubagentStream`, which avoids rendering everything around them again. Use it only in
 * the root component of the screen: unmounting it closes the chat.
 */
export function useChatSession(aiService: AIService) {
  const [activeSkillId, setActiveSkillId] = useState<string | null>(null);
  const [currentSteer, setCurrentSteer] = useState<QueueUpdatePayload | null>(null);
  const [isOpening, setIsOpening] = useState(() => readLastActiveConversationId() !== null);

  const [{ openLastConversation, ...operations }] = useState(() =>
    createChatOperations(aiService, setActiveSkillId),
  );

  useEffect(() => {
    const stopFollowing = [followSessionEvents(setCurrentSteer), followFiles(), reloadOnReturn()];
    void openLastConversation().finally(() => setIsOpening(false));
    void loadConversations();
    void loadFolders();
    const archive = () => runAutoArchive().catch(() => {}); // the next start tries again
    const archiving = setTimeout(archive, ARCHIVE_AFTER_MS);
    return () => {
      clearTimeout(archiving);
      for (const stop of stopFollowing) stop();
      leaveConversation();
      useSubagentStream.setState({ activeSubagentId: null });
      closeAllFilePreview();
    };
  }, [openLastConversation]);

  const shown = useShownConversation(
    useShallow(({ title, messages, pendingRuns: _pendingRuns, ...conversation }) => ({
      conversationTitle: title,
      isEmpty: messages.length === 0,
      ...conversation,
    })),
  );
  const { conversations, folders, isLoaded } = useConversationList();
  return {
    ...operations,
    ...shown,
    ...useFilePreviewState(),
    conversationId: useShownId(),
    isBeginning: useIsBeginning(),
    conversations,
    folders,
    isListLoaded: isLoaded,
    activeSubagentId: useSubagentStream((state) => state.activeSubagentId),
    activeSkillId,
    currentSteer,
    /** True while the last conversation is loading and the screen is empty only for that reason. */
    isRestoring: isOpening && shown.isEmpty,
  };
}
