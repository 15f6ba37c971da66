/*
 * Connects the chat input to the session and decides what becomes of a text: an answer to an open
 * question, a queued message or one sent at once. Attachments live in a hook and are mirrored into
 * the draft, while a ref remembers which of them have already gone out with a message. That ref is
 * what keeps files that are still visible from being sent or saved a second time.
 */
import { TriangleAlert } from 'lucide-react';
import { type RefObject, useEffect, useRef } from 'react';
import { toast } from 'sonner';

import type { ModelConfig, ProviderConfig } from '../../../../../shared/types/settings';
import { useQueuedSends } from '../../../hooks/chat/queued-sends';
import type { ChatSession } from '../../../hooks/chat/useChatSession';
import { useDraft } from '../../../hooks/useDraft';
import { useText } from '../../../lib/language';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Button } from '../../ui/Button';
import { usePendingConfirmations } from '../cards/confirmation/pending-confirmations';
import type { ChatAttachment } from '../input/attachments/create-attachment';
import { useChatAttachments } from '../input/attachments/useChatAttachments';
import type { ChatInputHandle } from '../input/ChatInput';
import { ChatPanelComposerBlock } from '../input/ChatPanelComposerBlock';
import { keepAttachments, readDraftAttachments } from '../input/draft';
import type { ToolChip } from '../input/editor/chips';
import { splitAttachments } from './split-attachments';

const TEXT = {
  en: {
    queued: 'Message queued',
    sentLater: 'It will be sent after the current reply.',
    cannotSee:
      'This model does not get images. If it can read them, switch on "Supports Vision / Image Input".',
    editModel: 'Edit Model',
  },
  zh: {
    queued: '已加入待发送队列',
    sentLater: '当前回复完成后会自动发送。',
    cannotSee: '图片不会发送给当前模型。如果该模型能处理图片，请开启「支持视觉 / 图片输入」。',
    editModel: '编辑模型',
  },
};

/**
 * What is needed to show and change the model; `ChatPanel` takes the same props and passes them
 * through.
 */
export interface ModelChoice {
  models: ModelConfig[];
  providers: ProviderConfig[];
  /** Empty when there is no model. */
  selectedModelId: string;
  defaultModelId: string;
  onSelectModel: (id: string) => void;
  onOpenSettings: () => void;
  onEditModel: (model: ModelConfig) => void;
}

interface PanelComposerProps extends ModelChoice {
  input: RefObject<ChatInputHandle | null>;
  session: ChatSession;
  yoloMode: boolean | undefined;
  onToggleYolo: () => void;
  isCompacting: boolean;
  onCompactStart: (instructions?: string) => Promise<void>;
}

/** Composer of the conversation on screen. Sends a message at once, or queues it while an answer is streaming. */
export function PanelComposer({ session, input, onEditModel, ...props }: PanelComposerProps) {
  const say = useText(TEXT);
  const { models, selectedModelId } = props;
  const { conversationId, status, sendMessage, stopGeneration } = session;
  const { attachments, attachFile, dropFiles, removeAttachment, clearAttachments } = useChatAttachments();
  const queue = useQueuedSends();

  // Attachments stay visible until the message is answered, but belong to no other message, and are cleared when the
  // conversation changes.
  const sent = useRef<ChatAttachment[]>([]);
  // Files already sent are left out, or a reload would bring them back as part of a new draft.
  useEffect(() => keepAttachments(without(sent.current, attachments)), [attachments]);
  useEffect(() => {
    // The clean-up runs when the conversation changes or the composer unmounts, and reads the ref
    // only then. Coming from null there is none: the first message creates its conversation, and
    // its files have to survive that change.
    if (conversationId !== null) return () => clearAttachments(sent.current);
  }, [conversationId, clearAttachments]);

  // If several questions are open in this conversation, the first in the list is the one that gets
  // answered.
  const question = usePendingConfirmations(({ questions }) =>
    questions.find((one) => one.conversationId === conversationId),
  );
  // A text from before the question is no answer. Kept like the text: one may look something up before sending it.
  const answeredAt = useDraft('message-answered-at', 0);
  // With a question asked at 1000 and typing at 1200, the text is an answer. A new question at
  // 1500 makes this false again, until the next input sets a later time.
  const isAnswer = question !== undefined && answeredAt.value >= question.askedAt;
  // Runs for input anywhere in the composer, as the event bubbles. The time is written only once
  // per question, but each input asks to keep the question open.
  const handleInput = () => {
    if (!question) return;
    if (!isAnswer) answeredAt.change(Date.now());
    void window.internal.keepQuestionOpen(question.callId);
  };

  const model = models.find(({ id }) => id === selectedModelId);
  // A model without a value for `supportsVision` counts as blind, but an unknown model does not,
  // so there is no warning without a model to edit.
  const isBlind = model !== undefined && model.supportsVision !== true;

  // Tries the answer first, then the queue, then sending. Only text can be an answer: with a new
  // file attached, the question is passed over and the message takes one of the other two ways.
  const handleSendMessage = async (text: string, skills: unknown[], tools: ToolChip[]): Promise<void> => {
    const toolNames = skills.length > 0 ? [] : tools.map(({ name }) => name); // a skill may need any tool
    const attached = without(sent.current, attachments);
    // What is typed while the agent waits for an answer is that answer; one that comes too late is a message.
    if (isAnswer && attached.length === 0 && (await session.onHilSubmit(question.callId, text))) return;
    const references = splitAttachments(attached);
    // A queued item needs the id of its conversation, so the first message of a new one goes on to
    // `sendMessage`.
    if (conversationId !== null && (status === 'submitted' || status === 'streaming')) {
      const [id, createdAt] = [crypto.randomUUID(), Date.now()];
      const item = { id, conversationId, text, ...references, toolNames, createdAt };
      // The input is emptied without waiting for the queue, so a failure has to put text and files
      // back. As the error is handled here, the returned promise still resolves.
      const queued = session.enqueueSend(item).catch((error) => {
        reportUnsaved(error);
        input.current?.insertText(text);
        dropFiles(attached.map(({ fullPath }) => fullPath));
      });
      // The fixed id allows one toast at a time.
      toast.info(say.queued, { id: 'message-queued', description: say.sentLater });
      clearAttachments();
      return queued;
    }
    const message = await sendMessage(text, { ...references, toolNames });
    // Nothing was sent, so the text returns to the editor; the files were never marked as sent and
    // remain attached.
    if (!message) return input.current?.insertText(text);
    // These are the attachments from the render in which sending began, not any added during the
    // wait.
    sent.current = attachments;
    void message.answered.then(() => clearAttachments(attachments)); // and not what has been added for the next message
    // Changing the ref does not run the effect that saves attachments, so the draft is updated
    // here. It is read afresh because files may have been added meanwhile: if A was sent and B
    // added during the wait, the draft holds A and B, and B remains.
    keepAttachments(without(attachments, readDraftAttachments()));
  };

  return (
    <div className="composer-width" onInput={handleInput}>
      {isBlind && attachments.some(({ type }) => type === 'image') && (
        <p role="status" className="flex items-center gap-1.5 px-3 pb-2 text-xs text-warning">
          <TriangleAlert className="size-3.5 shrink-0" />
          <span>{say.cannotSee}</span>
          <Button variant="outline" size="sm" className="shrink-0" onClick={() => onEditModel(model)}>
            {say.editModel}
          </Button>
        </p>
      )}
      <ChatPanelComposerBlock
        {...props}
        inputRef={input}
        status={status}
        isAnswer={isAnswer}
        attachments={attachments}
        onSend={handleSendMessage}
        onStop={stopGeneration}
        onAttachFile={attachFile}
        onRemoveAttachment={removeAttachment}
        onDropFiles={dropFiles}
        onSelectSkill={({ id, name }) => input.current?.insertSkill({ id, name })}
        onSelectTool={(name, label) => input.current?.insertTool({ name, label })}
        queue={queue}
        onRemoveQueued={(item) => {
          session.removeQueuedSend(item);
          // The count is from before the removal, so 1 means the queue is now empty and the focus
          // goes to the input.
          if (queue.items.length === 1) input.current?.focus();
        }}
        onSendQueuedNow={(item) => {
          session.sendQueuedNow(item);
          input.current?.focus(); // to continue typing
        }}
      />
    </div>
  );
}

/**
 * Compares by id and keeps the order of `all`: sent [A] and all [A, B] give [B]. The result is a
 * new array even when nothing is left out.
 */
const without = (sent: ChatAttachment[], all: ChatAttachment[]): ChatAttachment[] =>
  all.filter(({ id }) => !sent.some((one) => one.id === id));
