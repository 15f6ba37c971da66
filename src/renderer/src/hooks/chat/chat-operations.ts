import type { CompactResult } from '../../../../shared/types/compaction';
import type { HilAnswer, ImageRef } from '../../../../shared/types/messages';
import { createLogger } from '../../lib/logger';
import type { AIService } from '../../services/AIService';
import { answerQuestion } from './answer-question';
import { type ActiveCanvas, changeConversation, getShownId } from './open-conversations';
import { sendMessage, type SendingOptions } from './send-message';
import { newConversation, openLastConversation, switchConversation } from './switch-conversation';
import * as list from './useConversationList';
import * as preview from './useFilePreviewState';
import * as subagents from './useSubagentStream';

const logger = createLogger('useChatSession');

export interface ModelTracking {
  /** The id of the selected model's settings, or an empty text. */
  getSelectedModelId: () => string;
  /** Hears with which model a conversation went on last, when that conversation is opened. */
  onModelRestored: (modelId: string) => void;
}

/** What a person can do on the chat screen. */
export function createChatOperations(aiService: AIService, onSkillChange: (id: string | null) => void) {
  let modelTracking: ModelTracking = { getSelectedModelId: () => '', onModelRestored: () => {} };
  let selectedTools: string[] = [];
  let activeSkillId: string | null = null;

  /** Taken at once: before a message is on its way, another conversation may have brought its own model. */
  const sendingOptions = (): SendingOptions => ({
    aiService,
    modelId: modelTracking.getSelectedModelId(),
    activeSkillId,
    selectedTools,
  });

  const setActiveSkillId = (id: string | null) => {
    activeSkillId = id;
    onSkillChange(id);
  };

  const changeShown = (change: { compactResult: CompactResult } | { activeCanvas: ActiveCanvas | null }) => {
    const id = getShownId();
    if (id !== null) changeConversation(id, change);
  };

  return {
    sendMessage: (text: string, docRefs?: string[], imageRefs?: ImageRef[]) =>
      sendMessage(sendingOptions(), { text, docRefs, imageRefs }),
    sendScenarioPrompt: (prompt: string, label: string) =>
      sendMessage(sendingOptions(), { text: prompt, label }),
    /** Names of tools; an empty list means all of them. */
    setSelectedTools: (names: string[]): void => {
      selectedTools = names;
    },
    setModelTracking: (tracking: ModelTracking): void => {
      modelTracking = tracking;
    },
    setActiveSkillId,

    /** The composer is free at once; what the agent still says belongs to the answer. */
    stopGeneration: (): void => {
      const id = getShownId();
      if (id === null) return;
      changeConversation(id, { status: 'ready' });
      aiService.abort(id).catch((error: unknown) => logger.error('failed to stop the answer:', error));
    },

    onHilSubmit: (callId: string, answer: HilAnswer) => answerQuestion(callId, answer, setActiveSkillId),

    /** Goes on from an earlier entry of the session. */
    steer: (entryId: string, reason: string): void => {
      window.api
        .sessionSteer(entryId, reason)
        .catch((error: unknown) => logger.error('steer failed:', error));
    },

    newConversation,
    switchConversation: (id: string) => switchConversation(id, modelTracking.onModelRestored),
    openLastConversation: () => openLastConversation(modelTracking.onModelRestored),

    loadConversations: list.loadConversations,
    renameConversation: list.renameConversation,
    deleteConversation: list.deleteConversation,
    pinConversation: list.pinConversation,
    unpinConversation: list.unpinConversation,
    reorderPinnedConversations: list.reorderPinnedConversations,
    moveToFolder: list.moveToFolder,
    moveToProject: list.moveToProject,
    batchDelete: list.batchDelete,
    batchArchive: list.batchArchive,
    batchMoveToFolder: list.batchMoveToFolder,
    batchAddTags: list.batchAddTags,
    loadFolders: list.loadFolders,
    createFolder: list.createFolder,
    renameFolder: list.renameFolder,
    deleteFolder: list.deleteFolder,

    openFilePreview: preview.openFilePreview,
    openWebPreview: preview.openWebPreview,
    closeFilePreview: preview.closeFilePreview,
    closeAllFilePreview: preview.closeAllFilePreview,
    setPreviewRefreshTrigger: preview.setPreviewRefreshTrigger,

    openSubagentSidebar: subagents.openSubagent,
    closeSubagentSidebar: subagents.closeSubagent,
    getSubagent: subagents.getSubagent,

    /** For as long as the conversation is open: what the summary replaced stays on screen. */
    saveCompactResult: (compactResult: CompactResult) => changeShown({ compactResult }),
    setActiveCanvas: (activeCanvas: ActiveCanvas | null) => changeShown({ activeCanvas }),
  };
}
