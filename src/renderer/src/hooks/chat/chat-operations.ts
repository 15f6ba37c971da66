import type { QueuedSend } from '../../../../shared/internal-channels';
import type { CompactResult } from '../../../../shared/types/compaction';
import type { HilAnswer } from '../../../../shared/types/messages';
import { createLogger } from '../../lib/logger';
import { reportUnsaved } from '../../lib/report-unsaved';
import type { AIService } from '../../services/AIService';
import { getModelChoice } from '../useSelectedModel';
import { answerQuestion } from './answer-question';
import { type ActiveCanvas, changeConversation, getShownId } from './open-conversations';
import { type Attached, sendMessage, type SendingOptions } from './send-message';
import {
  newConversation,
  openLastConversation,
  switchConversation,
  whenReopened,
} from './switch-conversation';
import * as preview from './useFilePreviewState';
import * as subagents from './useSubagentStream';

const logger = createLogger('chat-operations');

/** The operations of the chat screen. */
export function createChatOperations(aiService: AIService, onSkillChange: (id: string | null) => void) {
  let activeSkillId: string | null = null;

  /** Copies the current choices before anything asynchronous, because opening a conversation can change the model. */
  const sendingOptions = (): SendingOptions => ({
    aiService,
    modelChoice: getModelChoice(),
    activeSkillId,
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
    sendMessage: async (text: string, attached: Attached = {}) => {
      const reopened = whenReopened();
      if (reopened) await reopened; // otherwise it is sent in the key event itself
      return sendMessage(sendingOptions(), { text, ...attached });
    },
    sendScenarioPrompt: (prompt: string, label: string) =>
      sendMessage(sendingOptions(), { text: prompt, label }),
    /** Queues a message behind the running answer of its conversation. */
    enqueueSend: (item: QueuedSend) => window.internal.enqueue(item, queueModel()),
    /** Stops the running answer, and sends this message before the others in the queue. */
    sendQueuedNow: (item: QueuedSend): void => {
      aiService.noteStop(item.conversationId);
      window.internal.sendNow(item, queueModel()).catch(reportUnsaved);
    },
    removeQueuedSend: ({ conversationId, id }: QueuedSend): void => {
      window.internal.remove(conversationId, id).catch(reportUnsaved);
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
