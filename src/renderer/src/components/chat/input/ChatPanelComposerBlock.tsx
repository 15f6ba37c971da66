/*
 * Puts the panel of queued messages above the composer and feeds both from the same queue and
 * status, so that the counter beside the send button agrees with the list.
 */
import type { Ref } from 'react';

import type { QueuedSend, WaitingSends } from '../../../../../shared/internal-channels';
import { ChatInput, type ChatInputHandle, type ChatInputProps } from './ChatInput';
import { QueuedSendPanel } from './QueuedSendPanel';

/**
 * The count is left out because it is derived from the queue; the ref arrives as inputRef.
 */
interface ChatPanelComposerBlockProps extends Omit<ChatInputProps, 'ref' | 'queuedCount'> {
  inputRef: Ref<ChatInputHandle>;
  /** Queued messages of the conversation on screen. */
  queue: WaitingSends;
  onRemoveQueued: (item: QueuedSend) => void;
  onSendQueuedNow: (item: QueuedSend) => void;
}

/** The composer, and the queued messages above it. */
export function ChatPanelComposerBlock({
  inputRef,
  queue,
  onRemoveQueued,
  onSendQueuedNow,
  ...input
}: ChatPanelComposerBlockProps) {
  // The condition for isAnswering is the one by which ChatInput decides that it is generating.
  return (
    <div>
      <QueuedSendPanel
        {...queue}
        isAnswering={input.status === 'submitted' || input.status === 'streaming'}
        onRemove={onRemoveQueued}
        onSendNow={onSendQueuedNow}
      />
      <ChatInput ref={inputRef} queuedCount={queue.items.length} {...input} />
    </div>
  );
}
