import type { CompactResult } from '../../../../shared/types/compaction';
import type { HilAnswer, ImageRef } from '../../../../shared/types/messages';
import type { QueuedSend } from '../../../../shared/unfinished-work';
import { createLogger } from '../../lib/logger';
import { reportUnsaved } from '../../lib/report-unsaved';
import type { AIService } from '../../services/AIService';
import { getModelChoice } from '../useSelectedModel';
import { answerQuestion } from './answer-question';
import { type ActiveCanvas, changeConversation, getShownId } from './open-conversations';
import { sendMessage, type SendingOptions } from './send-message';
import { newConversation, openLastConversation, switchConversation } from './switch-conversation';
import * as list from './useConversationList';
import * as preview from './useFilePreviewState';
import * as subagents from './useSubagentStream';

const logger = createLogger('useChatSession');

/** The operations of the chat screen. */
export function createChatOperations(aiService: AIService, onSkillChange: (id: string | null) => void) {
  let selectedTools: string[] = [];
  let activeSkillId: string | null = null;

  /** Copies the current choices before anything asynchronous, because opening a conversation can change the model. */
  const sendingOptions = (): SendingOptions => ({
    aiService,
    modelChoice: getModelChoice(),
    activeSkillId,
    selectedTools,
  });

  const queueModel = () => ({ config: aiService.config, choice: getModelChoice() });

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
    /** Queues a message behind the running answer of its conversation. */
    enqueueSend: (item: QueuedSend) => window.unfinishedWork.enqueue(item, queueModel()),
    /** Stops the running answer, and sends this message before the others in the queue. */
    sendQueuedNow: (item: QueuedSend): void => {
      aiService.noteStop(item.conversationId);
      window.unfinishedWork.sendNow(item, queueModel()).catch(reportUnsaved);
    },
    removeQueuedSend: ({ conversationId, id }: QueuedSend): void => {
      window.unfinishedWork.remove(conversationId, id).catch(reportUnsaved);
    },
    /** Names of tools; an empty list means all of them. */
    setSelectedTools: (names: string[]): void => {
      selectedTools = names;
    },
    setActiveSkillId,

    /** Enables the composer at once; text that still arrives is added to the stopped answer. */
    stopGeneration: (): void => {
      const id = getShownId();
      if (id === null) return;
      changeConversation(id, { status: 'ready' });
      aiService.abort(id).catch((error: unknown) => logger.error('failed to stop the answer:', error));
    },

    onHilSubmit: (callId: string, answer: HilAnswer) => answerQuestion(callId, answer, setActiveSkillId),

    /** Sends the run back to an earlier entry of the session. */
    steer: (entryId: string, reason: string): void => {
      window.api
        .sessionSteer(entryId, reason)
        .catch((error: unknown) => logger.error('steer failed:', error));
    },

    newConversation,
    switchConversation,
    openLastConversation,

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

    /** Kept only while the conversation is open; the compacted messages stay on screen. */
    saveCompactResult: (compactResult: CompactResult) => changeShown({ compactResult }),
    setActiveCanvas: (activeCanvas: ActiveCanvas | null) => changeShown({ activeCanvas }),
  };
}
